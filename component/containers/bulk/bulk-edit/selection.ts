import type { CardLists } from '#domain/config';
import { parseDay } from '#domain/dates';
import { bulkObstacle, isOfKind, type BulkObstacle, type NewCard } from '#domain/ledger/bulk';
import { isAmountOwed, type LedgerEntry } from '#domain/ledger/entry';
import type { LedgerQuery } from '#domain/ledger/query';
import { scopeMatcher } from '#domain/ledger/scope';
import { searchMatcher } from '#domain/ledger/search';
import { fromPence, toPence } from '#domain/money';
import type { BulkChange, BulkRule } from './rule';

export interface BulkPreview {
  /** In the ledger's order; a purchase paid in instalments is one, with its whole cost. */
  entries: readonly LedgerEntry[];
  total: number;
  /** Why nothing can be selected. */
  error: string | null;
  /** Rows that match, but can't take the change. */
  leftOut: Partial<Record<BulkObstacle, number>>;
}

type Test = (entry: LedgerEntry) => boolean;

export const emptyPreview: BulkPreview = { entries: [], total: 0, error: null, leftOut: {} };

/** The rows that a rule means, and of them those that can take the change. */
export function selectEntries(
  ledger: readonly LedgerEntry[],
  rule: BulkRule,
  change: BulkChange,
  { view, cards }: { view: LedgerQuery; cards: CardLists },
): BulkPreview {
  const range = rule.scope === 'dateRange' ? dateTest(rule) : null;
  if (typeof range === 'string') return { ...emptyPreview, error: range };
  const tests = [range, rule.scope === 'currentView' ? viewTest(view) : null, ...valueTests(rule)].filter((test) => test !== null);
  const matches = ledger.filter((entry) => isOfKind(entry, { ...change, ledger: rule.ledger }) && tests.every((test) => test(entry)));
  const newCard = findNewCard(ledger, change, cards);

  const leftOut: BulkPreview['leftOut'] = {};
  const entries = toPurchases(matches).filter((entry) => {
    const obstacle = bulkObstacle({ ...entry, day: parseDay(entry.date) }, newCard);
    if (obstacle) leftOut[obstacle] = (leftOut[obstacle] ?? 0) + 1;
    return !obstacle;
  });
  if (entries.some(({ id }) => !Number.isInteger(id)))
    return { ...emptyPreview, error: 'Refresh the transaction cache before applying a bulk edit.' };
  return { entries, total: fromPence(entries.reduce((sum, { amount }) => sum + toPence(amount), 0)), error: null, leftOut };
}

function findNewCard(ledger: readonly LedgerEntry[], { updates: { card } }: BulkChange, { CREDIT }: CardLists): NewCard | null {
  if (!card) return null;
  const told = ledger.filter((entry) => isAmountOwed(entry) && cardOf(entry) === card).map(({ date }) => parseDay(date)!);
  return { isCredit: CREDIT.includes(card), toldOn: told.length > 0 ? Math.min(...told) : null };
}

/** Any instalment stands for its whole purchase: it can't be changed in part. */
function toPurchases(entries: readonly LedgerEntry[]): LedgerEntry[] {
  const known = new Set<number>();
  return entries.flatMap((entry) => {
    if (!entry.dpa) return entry;
    const { parentId, start, total } = entry.dpa;
    if (known.has(parentId)) return [];
    known.add(parentId);
    return { ...entry, id: parentId, date: start, amount: total };
  });
}

function viewTest({ months, years, search, searchFields }: LedgerQuery): Test {
  const inScope = scopeMatcher(months, years);
  const isFound = searchMatcher(search, searchFields);
  return (entry) => inScope(entry.date) && isFound(entry);
}

/** A text says what is wrong with the dates. */
function dateTest({ start, end, hasFaultyDate }: BulkRule): Test | string {
  if (hasFaultyDate) return 'Use valid date values.';
  if (!start && !end) return 'Add a start or end date.';
  const [first, last] = [parseDay(start) ?? 0, parseDay(end) ?? Infinity];
  if (first > last) return 'Start date must be before the end date.';
  return ({ date }) => {
    const day = parseDay(date);
    return day !== null && day >= first && day <= last;
  };
}

const normalise = (text: string | undefined) => (text ?? '').trim().toLowerCase();

function valueTests({ ledger, name, category, card, region }: BulkRule): (Test | null)[] {
  const same = (field: 'name' | 'category' | 'region', value: string): Test | null => {
    const wanted = normalise(value);
    return wanted === '' ? null : (entry) => normalise(entry[field]) === wanted;
  };
  const ofCard: Test | null = card === '' ? null : (entry) => cardOf(entry) === card;
  if (ledger === 'CreditRepay') return [ofCard];
  const values = [same('name', name), same('category', category), same('region', region)];
  return ledger === 'Spending' ? [...values, ofCard] : values;
}

/** A credit movement goes by the name of its card. */
export function cardOf({ ledger, name, card }: LedgerEntry): string {
  return ((ledger === 'CreditRepay' && name) || card) ?? '';
}

/** Whether both show the same rows with the same values. */
export function isSameSelection(one: BulkPreview, other: BulkPreview): boolean {
  const { length } = one.entries;
  return length === other.entries.length && one.entries.every((entry, index) => isSameRow(entry, other.entries[index]));
}

const shownFields = ['id', 'date', 'amount', 'name', 'category', 'card', 'region', 'sinkingFund'] as const;

function isSameRow(one: LedgerEntry, other: LedgerEntry): boolean {
  return one === other || shownFields.every((field) => one[field] === other[field]);
}
