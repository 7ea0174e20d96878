import { createHash } from 'node:crypto';
import type { ByCategory } from '#domain/catalogue/merchantList';
import { regionalMerchants } from '#domain/catalogue/usualCategory';
import { worldwide } from '#domain/catalogue/worldwide';
import { merchantKeys, normaliseName } from '#domain/merchants';

export interface CatalogueMerchant {
  name: string;
  category: string;
  /** Of the picture that stands for it; the same in every region. */
  hash: string;
  /** Forms under which it is found: of its name and of every other name. */
  keys: readonly string[];
}

function read(merchants: ByCategory): CatalogueMerchant[] {
  return Object.entries(merchants).flatMap(([category, list]) =>
    list.split(', ').map((entry) => {
      const names = entry.split('|');
      const keys = names.flatMap(spellings).flatMap(merchantKeys);
      return { name: names[0], category, hash: hashOf(names[0]), keys: [...new Set(keys)] };
    }),
  );
}

/** Few people type an accent, and many write "and" out. */
function spellings(name: string): string[] {
  return [name, name.normalize('NFD').replace(/\p{M}/gu, ''), name.replaceAll('&', ' and ')];
}

function hashOf(name: string): string {
  return createHash('sha256').update(normaliseName(name)).digest('hex').slice(0, 32);
}

const everywhere = read(worldwide);
const byRegion = new Map(
  Object.entries(regionalMerchants).map(([region, merchants]) => [region.toLowerCase(), { region, merchants: read(merchants) }]),
);
const all = [...everywhere, ...[...byRegion.values()].flatMap(({ merchants }) => merchants)];
const byHash = new Map(all.map((merchant) => [merchant.hash, merchant]));
const byKey = new Map(all.flatMap((merchant) => merchant.keys.map((key) => [key, merchant])));

export const Catalogue = {
  regions: [...byRegion.values()].map(({ region }) => region),

  /** A region's own merchants and those of the whole world. */
  of(region: string): readonly CatalogueMerchant[] {
    return [...(byRegion.get(region.trim().toLowerCase())?.merchants ?? []), ...everywhere];
  },

  /** Its own alone. */
  onlyOf(region: string): readonly CatalogueMerchant[] {
    return byRegion.get(region.toLowerCase())?.merchants ?? [];
  },

  withIcon: (hash: string): CatalogueMerchant | undefined => byHash.get(hash),
  named: (name: string): CatalogueMerchant | undefined => byKey.get(normaliseName(name)),
};
