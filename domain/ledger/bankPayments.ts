import { rememberedText } from '../remembered';
import type { CreditAction, LedgerKind } from './entry';

/*
 * What a bank's word on a payment means for the ledger, whether the payment comes by its feed or from its file: which
 * kinds of row it can be at all, and whom it names. What it has to do with a credit card says `cardMovements.ts`.
 */

/** Which way the money went, seen from the account that tells of it. */
export interface AccountSide {
  isOut: boolean;
  /** Whether that is a credit card's account; missing while nobody has said which card it has. */
  isCredit?: boolean;
}

/** Many banks date a purchase by its booking, and that comes after a weekend at the latest, unless there is a holiday. */
export const DATED_WITHIN_DAYS = 4;

const spending = 'Spending';
const kindsOf = {
  current: { out: [spending, 'LoanRepay', 'repayment'], in: ['Income', 'cash_advance'] },
  credit: { out: [spending, 'cash_advance'], in: ['Income', 'repayment'] },
};

/** Whether a row of this kind can stand for the payment. A card's movement that names no action is a repayment. */
export function fitsPayment({ ledger, action }: { ledger: LedgerKind; action?: CreditAction | null }, side: AccountSide): boolean {
  const kind = ledger === 'CreditRepay' ? (action ?? 'repayment') : ledger;
  const accounts = side.isCredit === undefined ? Object.values(kindsOf) : [kindsOf[side.isCredit ? 'credit' : 'current']];
  return accounts.some((kinds) => kinds[side.isOut ? 'out' : 'in'].includes(kind));
}

/** Whether a payment's text tells of something by its name, in whole words; names of three letters say too little. */
export function mentions(text: string, name: string | null): boolean {
  const key = wordsOf(name ?? '').join('');
  if (key.length <= 3) return false;
  const words = wordsOf(text);
  return words.some((_, first) => {
    let joined = '';
    for (let next = first; next < words.length && joined.length < key.length; next += 1) joined += words[next];
    return joined === key;
  });
}

/** A text by its words, as they compare. */
export const wordsOf = rememberedText((text): readonly string[] =>
  text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/['’]|\p{M}/gu, '')
    // Most people call it so, and the bank itself never does.
    .replace(/\bamerican\s+express\b/g, 'amex')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean),
);
