import type { KnownPayment, PaymentsInLedger } from '#domain/bulkImport';
import { mentions } from '#domain/ledger/bankPayments';
import { findInLedger, type ReviewedPayment } from '#server/bankPayments/findInLedger';
import { Household } from '#server/bankPayments/household';
import type { Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';
import { findNamed, findPaymentsOf, keyOfPayment } from './filePayments';

/** More equal payments than one day can have. */
const MOST_EQUALS = 1000;

/** What moves between the main account and a linked brokerage does so by the brokerage's own word. */
export function findCapital(store: Store, userId: number): (payment: Record<string, unknown>) => boolean {
  const { brokerages } = new Household(store, userId);
  const firms = brokerages.map(({ brokerageName }) => brokerageName);
  const labels = brokerages.map(({ label }) => label);
  return ({ ledger, originalMerchant }) => {
    // Many call an account "Savings", and the "Savings interest" of their bank is income.
    const names = ledger === 'Income' ? firms : [...firms, ...labels];
    return ledger !== 'CreditRepay' && names.some((name) => mentions(textOf(originalMerchant), name));
  };
}

/** Which payments of a file are counted already, by their own names, and which others look like one that the ledger has. */
export function findKnownPayments(store: Store, userId: number, sent: unknown): { known: KnownPayment[]; inLedger: PaymentsInLedger[] } {
  const asked = Array.isArray(sent) ? sent.map(recordOf) : [];
  const isNamed = findNamed(store, userId);
  const movesCapital = findCapital(store, userId);
  const known = asked.flatMap((payment, index): KnownPayment[] => {
    const isKnown = (number: number) => isNamed(keyOfPayment(payment, number));
    const all = numbersOf(payment);
    const isCapital = movesCapital(payment);
    const numbers = isCapital ? all : all.filter(isKnown);
    if (!numbers.length) return [];
    let next = all.length;
    while (isKnown(next)) next += 1;
    return [{ index, numbers, next, ...(isCapital && { isCapital }) }];
  });
  return { known, inLedger: compareWithLedger(store, userId, asked, known) };
}

function numbersOf({ count }: Record<string, unknown>): number[] {
  return Array.from({ length: Math.min(Number(count) || 1, MOST_EQUALS) }, (_, number) => number);
}

/** Those that no file has brought under their own name, one by one and as the review has them. */
function compareWithLedger(
  store: Store,
  userId: number,
  asked: readonly Record<string, unknown>[],
  known: readonly KnownPayment[],
): PaymentsInLedger[] {
  const numbers = new Map(known.map((each) => [each.index, each.numbers]));
  const left = asked.flatMap((payment, index) =>
    (Array.isArray(payment.rows) ? payment.rows.map(recordOf) : numbersOf(payment).map((number) => ({ number })))
      .filter(({ number }) => !numbers.get(index)?.includes(Number(number)))
      .map((row) => ({ index, number: Number(row.number), payment: readReviewed(payment, row) })),
  );
  if (!left.length) return [];
  const named = new Set(known.flatMap((each) => each.numbers.map((number) => keyOfPayment(asked[each.index], number))));
  const paymentsOf = findPaymentsOf(store);
  const toldOf = (row: number) => paymentsOf(row).map((payment) => ({ ...payment, isOfThisFile: named.has(payment.key) }));
  const payments = left.map(({ payment }) => payment);
  const found = findInLedger(new Household(store, userId), payments, toldOf);
  const places = new Map<number, PaymentsInLedger>();
  for (const [place, entry] of found) {
    const { index, number } = left[place];
    const { numbers: others, entries } = places.get(index) ?? { numbers: [], entries: [] };
    places.set(index, { index, numbers: [...others, number], entries: [...entries, entry] });
  }
  return [...places.values()];
}

function readReviewed(payment: Record<string, unknown>, row: Record<string, unknown>): ReviewedPayment {
  const { originalMerchant, date, amount, card, ledger, account } = recordOf({ account: payment.card, ...payment, ...row });
  const kind = (['Income', 'CreditRepay'] as const).find((each) => each === ledger) ?? 'Spending';
  const texts = { originalMerchant: textOf(originalMerchant), date: textOf(date), amount: textOf(amount) };
  return { ...texts, card: textOf(card), cardInFile: textOf(payment.card), account: textOf(account), ledger: kind };
}
