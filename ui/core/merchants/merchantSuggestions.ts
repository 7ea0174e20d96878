import { canonicalRegion, findMerchantIconEntry, regionLabel } from '#core/ledger/merchantIcons';
import { merchantKeys, type FoundMerchant } from '#domain/merchants';
import { findUserMerchants, type MerchantSuggestion } from './ownMerchants';

/** How many merchants are offered of each group. */
export const MERCHANT_SUGGESTION_LIMITS = Object.freeze({
  primaryLimit: 3,
  /** Takes its place while there is little history. */
  primaryFallbackLimit: 4,
  historyLimit: 3,
  /** Other regions, and merchants of each of them. */
  otherRegionLimit: 2,
  otherRegionSuggestionLimit: 2,
});

export type SuggestionLimits = { -readonly [Limit in keyof typeof MERCHANT_SUGGESTION_LIMITS]: number };

const HISTORY = 'Your History';
const littleHistory = 2;

type Named = Pick<MerchantSuggestion, 'name'>;

/** Tells which merchants are listed already, under whatever spelling. */
class KnownNames {
  readonly #keys = new Set<string>();

  constructor(merchants: readonly Named[] = []) {
    merchants.forEach((merchant) => this.add(merchant));
  }

  has({ name }: Named): boolean {
    return merchantKeys(name).some((key) => this.#keys.has(key));
  }

  add({ name }: Named): void {
    for (const key of merchantKeys(name)) this.#keys.add(key);
  }

  /** True for the first merchant of its name. */
  takes(merchant: Named): boolean {
    const isNew = merchantKeys(merchant.name).length > 0 && !this.has(merchant);
    if (isNew) this.add(merchant);
    return isNew;
  }
}

/** Whoever has paid this merchant before, wherever they filed it, means the same category and card again. */
function toSuggestion({ name, image_hash, category, region }: FoundMerchant, groupLabel = ''): MerchantSuggestion {
  const known = findMerchantIconEntry(name);
  return {
    name,
    hash: image_hash,
    category: known?.category || (category ?? ''),
    card: known?.card ?? '',
    region,
    regionLabel: regionLabel(region),
    groupLabel,
  };
}

/** The user's own names, categories and cards stand above the server's, whose icons are the better ones. */
function merge(own: readonly MerchantSuggestion[], found: readonly FoundMerchant[], limit: number): MerchantSuggestion[] {
  const partners = new Map(found.toReversed().flatMap((row) => merchantKeys(row.name).map((key) => [key, row] as const)));
  const enriched = own.map((merchant) => {
    const partner = merchantKeys(merchant.name)
      .map((key) => partners.get(key))
      .find(Boolean);
    return { ...merchant, hash: partner?.image_hash || merchant.hash, category: merchant.category || (partner?.category ?? '') };
  });
  const known = new KnownNames();
  return [...enriched, ...found.map((row) => toSuggestion(row))].filter((merchant) => known.takes(merchant)).slice(0, limit);
}

/** One flat list: the user's own merchants of the region, then those that the server found there. */
export function mergeSuggestions(typed: string, found: readonly FoundMerchant[], region: string, limit: number): MerchantSuggestion[] {
  return merge(findUserMerchants(typed, limit, region), inRegion(found, region), limit);
}

/** The region's merchants, then those that only the user knows there, then those of other regions. */
export function groupSuggestions(
  typed: string,
  found: readonly FoundMerchant[],
  region: string,
  limits: SuggestionLimits,
): MerchantSuggestion[] {
  const { primaryLimit, historyLimit, otherRegionLimit, otherRegionSuggestionLimit } = limits;
  const primaryFallbackLimit = Math.max(primaryLimit, limits.primaryFallbackLimit);
  const own = findUserMerchants(typed, primaryFallbackLimit + historyLimit, region);
  const here = inRegion(found, region);
  const [namesHere, namesAnywhere] = [new KnownNames(here), new KnownNames(found)];
  const history = own
    .filter((merchant) => !namesAnywhere.has(merchant))
    .slice(0, historyLimit)
    .map((merchant) => ({ ...merchant, groupLabel: HISTORY }));
  const primary = merge(
    own.filter((merchant) => namesHere.has(merchant)),
    here,
    history.length <= littleHistory ? primaryFallbackLimit : primaryLimit,
  );

  const listed = new KnownNames([...primary, ...history]);
  const others = new Map<string, MerchantSuggestion[]>();
  for (const row of found) {
    const itsRegion = canonicalRegion(row.region);
    if (!itsRegion || itsRegion === canonicalRegion(region)) continue;
    const group = others.get(itsRegion) ?? [];
    if (group.length >= otherRegionSuggestionLimit || !listed.takes(row)) continue;
    others.set(itsRegion, [...group, toSuggestion(row, regionLabel(row.region))]);
  }
  return [...primary, ...history, ...[...others.values()].slice(0, otherRegionLimit).flat()];
}

function inRegion(found: readonly FoundMerchant[], region: string): FoundMerchant[] {
  const wanted = canonicalRegion(region);
  return wanted ? found.filter((row) => canonicalRegion(row.region) === wanted) : [...found];
}
