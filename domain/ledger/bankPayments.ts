import type { CreditAction, LedgerKind } from './entry';

/*
 * What a bank's word on a payment means for the ledger, whether the payment comes by its feed or from its file: which
 * kinds of row it can be at all, and what money onto, from or towards a credit card is.
 */

/** Which way the money went, seen from the account that tells of it. */
export interface AccountSide {
  isOut: boolean;
  /** Whether that is a credit card's account; missing while nobody has said which card it has. */
  isCredit?: boolean;
}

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

/** A credit card of the user's, and what its issuer may be called in a payment's text: the card's name, its bank's. */
export interface NamedCard {
  card: string;
  names: readonly string[];
}

export interface CardPayment extends AccountSide {
  /** The card of the account that tells of the payment. */
  card?: string | null;
  payee: string;
  reference?: string;
  /** Whether the payee is known to sell things. */
  isShop: boolean;
  creditCards: readonly NamedCard[];
}

/** Income is money back onto the card: a refund, or a fee that was waived. */
export type CardMovement = { card: string; isSure: boolean } & (
  | { ledger: 'CreditRepay'; action: CreditAction }
  | { ledger: 'Income'; action?: undefined }
);

/** A purchase may be called a card payment, and that pays no bill. */
const bill = phrases(
  '(?<!(?<!credit )card |contactless |mobile )payment',
  'thank you',
  'repayment',
  'direct debit',
  'ddr',
  'autopay',
  'pymt',
);
/** What a card's issuer writes for money that reached it, and nobody for a purchase. */
const received = phrases('payment received', 'thank you', 'direct debit');
const moneyBack = phrases(
  ...['refund', 'refunded', 'reversal', 'reversed', 'cashback', 'cash back', 'fee', 'interest'],
  ...['statement credit', 'credit for'],
);
const cash = phrases('cash advance', 'cash withdrawal', 'atm', 'money transfer', 'balance refund');
const cardAccount = phrases('credit card', 'card services');
/** Behind a name these make a shop the issuer of its card; in front of it they only say how somebody paid. */
const issuer = phrases('(?<=. )(?:credit card|card services|bank|finance|financial|money|visa|mastercard)');

/** What a payment onto, from or towards a credit card is; null where it has to do with none, or is a purchase. */
export function tellCardMovement(payment: CardPayment): CardMovement | null {
  const { isOut, isCredit, card, payee, reference = '', isShop, creditCards } = payment;
  const text = `${payee} ${reference}`;
  if (isCredit && card) {
    // A fee for cash is a cost like others.
    if (isOut)
      return says(text, cash) && !says(text, moneyBack) ? { ledger: 'CreditRepay', action: 'cash_advance', card, isSure: false } : null;
    const names = creditCards.find((each) => each.card === card)?.names ?? [card];
    const isBill = says(text, bill);
    const isIssuer = says(payee, issuer) || (isBill && names.some((name) => mentions(text, name)));
    if (says(text, moneyBack) || (isShop && !isIssuer)) return { ledger: 'Income', card, isSure: false };
    return { ledger: 'CreditRepay', action: 'repayment', card, isSure: isBill };
  }
  const isIssuer = namesIssuer(payee, reference);
  const named = creditCards.flatMap((each) => each.names.filter((name) => mentions(text, name)).map((name) => ({ card: each.card, name })));
  if (named.length === 0 || (isShop && !isIssuer)) return null;
  const [first] = named;
  if (!isOut) return says(text, cash) ? { ledger: 'CreditRepay', action: 'cash_advance', card: first.card, isSure: false } : null;
  const isNameAlone = named.some(({ name }) => wordsOf(payee).filter(isLasting).join('') === wordsOf(name).join(''));
  return { ledger: 'CreditRepay', action: 'repayment', card: first.card, isSure: isIssuer || isNameAlone || says(text, bill) };
}

/** Whether a payment may go to the bank behind a shop's card and not to the shop: "TESCO BANK CREDIT CARD". */
export function namesIssuer(payee: string, reference = ''): boolean {
  return says(payee, issuer) || says(reference, cardAccount);
}

/** Whether a card's own account tells of a bill that was paid. */
export function isBillReceived(payee: string): boolean {
  return says(payee, received);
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

function phrases(...said: string[]): RegExp {
  return new RegExp(`\\b(?:${said.join('|')})\\b`);
}

function says(text: string, phrase: RegExp): boolean {
  return phrase.test(wordsOf(text).join(' '));
}

/** Numbers change from payment to payment. */
function isLasting(word: string): boolean {
  return !/\d/.test(word);
}

function wordsOf(text: string): string[] {
  return (
    text
      .toLowerCase()
      .normalize('NFKD')
      .replace(/['’]|\p{M}/gu, '')
      // Most people call it so, and the bank itself never does.
      .replace(/\bamerican\s+express\b/g, 'amex')
      .split(/[^\p{L}\p{N}]+/u)
      .filter(Boolean)
  );
}
