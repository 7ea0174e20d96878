import { merchantsOfLedger, type LedgerMerchant } from '#core/ledger/merchantIconMap';
import { canonicalRegion, findMerchantIconEntry, getMerchantIconHash, regionLabel } from '#core/ledger/merchantIcons';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { compactKey, normaliseName } from '#domain/merchants';

/** A merchant that is offered while one types. */
export interface MerchantSuggestion {
  name: string;
  /** Of its icon; empty for a letter. */
  hash: string;
  category: string;
  card: string;
  region: string;
  regionLabel: string;
  /** The heading that it stands under, if any. */
  groupLabel: string;
}

/** Changes with every change of the ledger, and most letters typed come between two of those. */
let ledger: unknown;
const byRegion = new Map<string, [key: string, merchant: LedgerMerchant][]>();

function merchantsIn(region: string): [key: string, merchant: LedgerMerchant][] {
  const { LIST } = FinancialState.TRANSACTION;
  if (ledger !== LIST) byRegion.clear();
  ledger = LIST;
  let merchants = byRegion.get(region);
  if (!merchants) byRegion.set(region, (merchants = [...merchantsOfLedger(region)]));
  return merchants;
}

/** What the user has filed a merchant under, the last first: purchases and refunds have categories of their own. */
export function categoriesOf(name: string): string[] {
  const wanted = normaliseName(name);
  return merchantsIn('').find(([key]) => key === wanted)?.[1].categories.texts ?? [];
}

/** The user's own merchants whose name begins with what was typed: the exact one first, then by name. */
export function findUserMerchants(typed: string, limit: number, region = ''): MerchantSuggestion[] {
  const [start, compactStart] = [normaliseName(typed), compactKey(typed)];
  if (!start) return [];
  const rank = (key: string): number => {
    if (key === start) return 0;
    if (key.startsWith(start)) return 1;
    return compactStart && compactKey(key).startsWith(compactStart) ? 2 : 3;
  };
  return merchantsIn(canonicalRegion(region))
    .map(([key, merchant]) => ({ key, merchant, rank: rank(key) }))
    .filter((found) => found.rank < 3)
    .sort((a, b) => a.rank - b.rank || a.merchant.latest.name.localeCompare(b.merchant.latest.name, undefined, { sensitivity: 'base' }))
    .slice(0, Math.max(1, limit))
    .map(({ key, merchant }) => toSuggestion(key, merchant, region));
}

function toSuggestion(key: string, { latest, latestCard, categories, cards }: LedgerMerchant, asked: string): MerchantSuggestion {
  const region = latest.region?.trim() || asked;
  const known = findMerchantIconEntry(key, region);
  return {
    name: latest.name.trim(),
    hash: UserState.INTERFACE.MERCHANT_ICON ? getMerchantIconHash(key, region) : '',
    category: latest.category?.trim() || known?.category || categories.mostFrequent || '',
    card: latestCard?.trim() || known?.card || cards.mostFrequent || '',
    region,
    regionLabel: region ? regionLabel(region) : '',
    groupLabel: '',
  };
}
