import { normaliseCreditAction } from '#domain/ledger/entry';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, toPence } from '#domain/money';

export { normaliseCreditAction };

export function isCashAdvance(action: unknown): boolean {
  return normaliseCreditAction(action) === 'cash_advance';
}

interface CreditActionLabels {
  badge: string;
  label: string;
}

export function getCreditActionLabels(action: unknown): CreditActionLabels {
  return isCashAdvance(action) ? { badge: 'CA', label: 'Cash Advance' } : { badge: 'CR', label: 'Credit Repayment' };
}

/** What the cards owe together: a card in the user's favour lowers no other's debt. */
export function sumPositiveBalances(balances: unknown): number {
  if (!Array.isArray(balances)) return 0;
  return balances.reduce((sum: number, balance: Partial<CardBalance>) => {
    const owed = [balance?.amount, balance?.rawAmount].find((value) => typeof value === 'number' && !Number.isNaN(value));
    return sum + Math.max(0, owed ?? 0);
  }, 0);
}

/** One balance for each configured card, moved by the changes that name it in whatever letter case. */
export function applyCardBalanceDeltas(
  balances: readonly Partial<CardBalance>[],
  cardNames: readonly string[],
  deltas: readonly { card: string; delta: number }[],
): CardBalance[] {
  const keyOf = (name: unknown): string =>
    String(name ?? '')
      .trim()
      .toLowerCase();
  const owed = new Map(cardNames.map((name) => [keyOf(name), 0]).filter(([key]) => key !== '') as [string, number][]);
  for (const { name, amount, rawAmount } of balances)
    if (owed.has(keyOf(name))) owed.set(keyOf(name), Number.isFinite(rawAmount) ? rawAmount! : Number(amount) || 0);
  for (const { card, delta } of deltas) {
    const before = owed.get(keyOf(card));
    if (before !== undefined && Number.isFinite(delta)) owed.set(keyOf(card), fromPence(toPence(before + delta)));
  }
  return cardNames
    .map((name) => name.trim())
    .filter((name) => name !== '')
    .map((name) => {
      const rawAmount = owed.get(keyOf(name)) ?? 0;
      return { name, amount: Math.max(0, rawAmount), rawAmount };
    });
}
