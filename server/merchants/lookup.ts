import type { MerchantLookup } from '#domain/api/merchants';
import { merchantKeys, type FoundMerchant } from '#domain/merchants';
import { isTextList, textOf } from '#server/core/input';
import { Catalogue, type CatalogueMerchant } from './catalogue/catalogue';

/** Nobody reads on past so many. */
const MOST_ROWS = 50;

/** Merchants whose name, or another name of theirs, begins with what was typed; the region's own first. */
export function lookUpMerchants(asked: Record<keyof MerchantLookup, unknown>): FoundMerchant[] {
  const typed = merchantKeys(textOf(asked.q));
  if (typed.length === 0) return [];
  const wanted = isTextList(asked.regions) && asked.regions.length > 0 ? asked.regions : [textOf(asked.region)];
  const isGrouped = asked.includeOtherRegions === true;
  const found = new Map<string, FoundMerchant>();
  const add = (region: string, merchants: readonly CatalogueMerchant[], limit: number) => {
    const fresh = search(merchants, typed).filter(({ hash }) => !found.has(hash));
    for (const { name, hash, category } of fresh.slice(0, limit)) found.set(hash, { name, image_hash: hash, category, region });
  };

  const limit = limitOf(isGrouped ? asked.primaryLimit : asked.limit);
  for (const region of wanted) add(region, Catalogue.of(region), limit - found.size);
  if (!isGrouped) return [...found.values()];

  let regionsLeft = limitOf(asked.otherRegionLimit);
  for (const region of Catalogue.regions.filter((name) => !wanted.includes(name))) {
    if (regionsLeft === 0) break;
    const before = found.size;
    add(region, Catalogue.onlyOf(region), limitOf(asked.otherRegionSuggestionLimit));
    if (found.size > before) regionsLeft -= 1;
  }
  return [...found.values()];
}

/** The exact name first, then by name. */
function search(merchants: readonly CatalogueMerchant[], typed: readonly string[]): CatalogueMerchant[] {
  const isExact = ({ keys }: CatalogueMerchant) => Number(keys.some((key) => typed.includes(key)));
  return merchants
    .filter(({ keys }) => keys.some((key) => typed.some((start) => key.startsWith(start))))
    .sort((one, other) => isExact(other) - isExact(one) || one.name.localeCompare(other.name));
}

function limitOf(value: unknown): number {
  return Math.max(0, Math.min(MOST_ROWS, Math.trunc(Number(value)) || 0));
}
