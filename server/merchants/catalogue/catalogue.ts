import { createHash } from 'node:crypto';
import { merchantsOf, regions, type KnownMerchant } from '#domain/catalogue/knownMerchants';
import { normaliseName } from '#domain/merchants';

export interface CatalogueMerchant extends KnownMerchant {
  /** Of the picture that stands for it; the same in every region. */
  hash: string;
}

const read = (region?: string): CatalogueMerchant[] =>
  merchantsOf(region).map((merchant) => ({ ...merchant, hash: iconHashOf(merchant.name) }));

export function iconHashOf(name: string): string {
  return createHash('sha256').update(normaliseName(name)).digest('hex').slice(0, 32);
}

const everywhere = read();
const byRegion = new Map(regions.map((region) => [region.toLowerCase(), read(region)]));
const all = [...everywhere, ...[...byRegion.values()].flat()];
const byHash = new Map(all.map((merchant) => [merchant.hash, merchant]));
const byKey = new Map(all.flatMap((merchant) => merchant.keys.map((key) => [key, merchant])));

export const Catalogue = {
  regions,

  /** A region's own merchants and those of the whole world. */
  of(region: string): readonly CatalogueMerchant[] {
    return [...(byRegion.get(region.trim().toLowerCase()) ?? []), ...everywhere];
  },

  /** Its own alone. */
  onlyOf(region: string): readonly CatalogueMerchant[] {
    return byRegion.get(region.toLowerCase()) ?? [];
  },

  withIcon: (hash: string): CatalogueMerchant | undefined => byHash.get(hash),
  named: (name: string): CatalogueMerchant | undefined => byKey.get(normaliseName(name)),
};
