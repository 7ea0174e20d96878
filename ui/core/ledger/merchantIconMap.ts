import { kindRules } from '#domain/ledger/kinds';
import { normaliseName, type MerchantRecord } from '#domain/merchants';
import { titleCase } from '../markup';
import { FinancialState } from '../state/financialState';
import { UserState } from '../state/userState';
import { canonicalRegion, regionHashFor } from './merchantIcons';

/** Counts texts and knows the most frequent one. */
class Counter {
  readonly #counts = new Map<string, number>();

  add(text: string | undefined): void {
    const clean = text?.trim();
    if (clean) this.#counts.set(clean, (this.#counts.get(clean) ?? 0) + 1);
  }

  get texts(): string[] {
    return [...this.#counts.keys()];
  }

  get mostFrequent(): string | undefined {
    return [...this.#counts].sort(([a, many], [b, more]) => more - many || a.localeCompare(b))[0]?.[0];
  }
}

export interface LedgerMerchant {
  /** The longest spelling. */
  name: string;
  categories: Counter;
  cards: Counter;
  regions: Counter;
  latest: { name: string; category?: string; region?: string };
  latestCard?: string;
}

/**
 * The merchants that the ledger knows by their keys, each with what was last chosen for it. The list is newest first.
 * Takes a region in its canonical form, or none for all of them.
 */
export function merchantsOfLedger(wantedRegion = ''): Map<string, LedgerMerchant> {
  const merchants = new Map<string, LedgerMerchant>();
  const keys = new Map<string, string>();
  const isWanted = new Map<string | undefined, boolean>();
  for (const { ledger, name, category, card, region } of FinancialState.TRANSACTION.LIST) {
    const { side, account } = kindRules[ledger];
    const isPurchase = account === 'purchase';
    // Other kinds bear the name of a card or a loan.
    if ((!isPurchase && side !== 'income') || !name) continue;
    if (wantedRegion) {
      if (!isWanted.has(region)) isWanted.set(region, canonicalRegion(region) === wantedRegion);
      if (!isWanted.get(region)) continue;
    }
    let key = keys.get(name);
    if (key === undefined) keys.set(name, (key = normaliseName(name)));
    if (!key) continue;
    let merchant = merchants.get(key);
    if (!merchant) {
      merchant = { name: '', categories: new Counter(), cards: new Counter(), regions: new Counter(), latest: { name, category, region } };
      merchants.set(key, merchant);
    }
    const spelling = name.trim();
    if (spelling.length > merchant.name.length) merchant.name = spelling;
    merchant.categories.add(category);
    merchant.regions.add(region);
    if (!isPurchase) continue;
    merchant.latestCard ??= card ?? '';
    merchant.cards.add(card);
  }
  return merchants;
}

/** Brings the map of merchants in line with the ledger; icons and websites stay with their merchants. */
export function rebuildMerchantIcons(): Record<string, MerchantRecord> {
  const known = UserState.MERCHANT_ICONS;
  const rebuilt = [...merchantsOfLedger()].map(([key, merchant]) => {
    const old: MerchantRecord = Object.hasOwn(known, key) ? known[key] : {};
    return [key, toRecord(key, merchant, old)] as const;
  });
  return (UserState.MERCHANT_ICONS = Object.fromEntries(rebuilt));
}

function toRecord(key: string, merchant: LedgerMerchant, old: MerchantRecord): MerchantRecord {
  const { latest, categories, cards } = merchant;
  const spellings = merchant.regions.texts;
  const regions = uniqueRegions(spellings.length > 0 ? spellings : [...(old.regions ?? []), old.region ?? '']);
  const region = latest.region?.trim() || merchant.regions.mostFrequent || regions[0] || old.region;
  return {
    hash: regionHashFor(old, region ?? '') || old.hash || old.image_hash || null,
    regionHashes: Object.fromEntries(Object.entries(old.regionHashes ?? {}).map(([name, hash]) => [canonicalRegion(name), hash])),
    website: old.website,
    name: merchant.name || old.name || titleCase(key),
    category: latest.category?.trim() || categories.mostFrequent || old.category,
    card: merchant.latestCard?.trim() || cards.mostFrequent || old.card,
    region,
    regions,
  };
}

/** Notes an icon that was chosen for a merchant, so that its rows show it at once. */
export function learnMerchantIcon(name: string, region: string, hash: string): void {
  const key = normaliseName(name);
  if (!key || !hash) return;
  const known = UserState.MERCHANT_ICONS;
  const old: MerchantRecord = Object.hasOwn(known, key) ? known[key] : { name, region, regions: uniqueRegions([region]) };
  const regionHashes = region ? { ...old.regionHashes, [canonicalRegion(region)]: hash } : old.regionHashes;
  UserState.MERCHANT_ICONS = { ...known, [key]: { ...old, hash, regionHashes } };
}

/** The first spelling of each region. */
function uniqueRegions(regions: readonly string[]): string[] {
  const known = new Map<string, string>();
  for (const region of regions) {
    const canonical = canonicalRegion(region);
    if (canonical && !known.has(canonical)) known.set(canonical, region.trim());
  }
  return [...known.values()];
}
