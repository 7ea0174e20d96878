import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { currencies } from '#domain/currencies';
import type { BulkLedger } from '#domain/ledger/bulk';
import { BASELINE, type LedgerEntry } from '#domain/ledger/entry';
import { cardOf } from './selection';

type Kind = 'categories' | 'cards' | 'regions';

const collator = new Intl.Collator(undefined, { sensitivity: 'base' });
const sorted = (values: readonly string[]) => [...values].sort(collator.compare);
const distinct = (values: readonly (string | undefined)[]) => [...new Set(values.map((value) => (value ?? '').trim()).filter(Boolean))];
const merged = (...lists: readonly (readonly string[])[]) => sorted(distinct(lists.flat()));

const isOpen = (category: string) => category.trim().toLowerCase() !== BASELINE;

/** What the rows of a ledger hold, in the server's order where it has sent one. */
function historical(ledger: BulkLedger, kind: Kind): string[] {
  const { LIST, FILTER_OPTIONS } = FinancialState.TRANSACTION;
  const known = FILTER_OPTIONS[ledger][kind];
  if (known.length > 0) return known;
  const valueOf = { categories: ({ category }: LedgerEntry) => category, cards: cardOf, regions: ({ region }: LedgerEntry) => region };
  const found = distinct(LIST.filter((entry) => entry.ledger === ledger).map(valueOf[kind]));
  return kind === 'categories' && ledger === 'Spending' ? inBucketOrder(found) : sorted(found);
}

function inBucketOrder(categories: readonly string[]): string[] {
  const { flexible, irregular, fixed } = UserState.CATEGORIES.SPENDING_BUCKETS;
  const ordered = [...flexible, ...irregular, ...fixed].filter((category) => categories.includes(category));
  return distinct([...ordered, ...categories]);
}

/** What each select offers for a ledger besides its first option. */
export function fieldOptions(ledger: BulkLedger) {
  const { SPENDING, INCOME } = UserState.CATEGORIES;
  return {
    currentCategory: historical(ledger, 'categories').filter((category) => ledger !== 'Income' || isOpen(category)),
    newCategory: ledger === 'Income' ? INCOME.filter(isOpen) : SPENDING,
    currentCard: historical(ledger, 'cards'),
    // Only cards that the user still has can take a payment, and only credit cards can be repaid.
    newCard: sorted(ledger === 'CreditRepay' ? UserState.CARDS.CREDIT : UserState.CARDS.ALL),
    currentRegion: merged(historical(ledger, 'regions'), [UserState.REGION ?? '']),
    newRegion: Object.keys(currencies),
  };
}
