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
  /** Debit cards and banks of the user's other accounts, which money may be on its way to as well. */
  otherAccounts?: readonly string[];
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
/** A bill that bounced is owed again, and the money is back: it comes to the same. */
const cash = phrases(
  ...['cash advance', 'cash withdrawal', 'atm', 'money transfer', 'balance transfer', 'balance refund'],
  ...['(?:returned|unpaid|rejected) (?:payment|direct debit)', '(?:payment|direct debit) (?:returned|unpaid|rejected)'],
);
const cost = phrases('fee', 'interest');
const withdrawal = phrases('cash withdrawal', 'atm', 'cashback');
const directDebit = phrases('direct debit');
/** Nobody pays a bill so, or hardly ever. */
const purchase = phrases('(?<!credit )card (?:payment|purchase)', 'contactless', 'visa (?:debit|payment|purchase)', 'point of sale');
/** What a card's bank sells beside its card. */
const otherBusiness = phrases('loans?', 'mortgages?', 'insurance', 'savings', 'isa', 'pension');
const cardAccount = phrases('credit card', 'card services');
/** Behind a name these make a shop the issuer of its card; in front of it they only say how somebody paid. */
const issuer = phrases('(?<=. )(?:credit card|card services|bank|finance|financial|money|visa|mastercard)');
/** People call a card "Amex Gold", and its bill says "AMERICAN EXPRESS". The bank may have other business with them, though. */
const tier = /\s+(?:gold|platinum|silver|black|green|blue|classic|premium|preferred|rewards?|cashback)\b.*$/i;

/** What a payment onto, from or towards a credit card is; null where it has to do with none, or is a purchase. */
export function tellCardMovement(payment: CardPayment): CardMovement | null {
  const { isOut, isCredit, card, payee, reference = '', isShop, creditCards, otherAccounts = [] } = payment;
  const text = `${payee} ${reference}`;
  if (isCredit && card) {
    // A fee for cash is a cost like others.
    if (isOut) return says(text, cash) && !says(text, cost) ? { ledger: 'CreditRepay', action: 'cash_advance', card, isSure: false } : null;
    const names = creditCards.find((each) => each.card === card)?.names ?? [card];
    const isBill = says(text, bill);
    const isIssuer = says(payee, issuer) || (isBill && names.some((name) => mentions(text, name)));
    if (says(text, moneyBack) || (isShop && !isIssuer)) return { ledger: 'Income', card, isSure: false };
    return { ledger: 'CreditRepay', action: 'repayment', card, isSure: isBill };
  }
  const findNamed = (namesOf: (card: NamedCard) => readonly string[]) =>
    creditCards
      .map((each) => ({ card: each.card, names: namesOf(each).filter((name) => mentions(text, name)) }))
      .filter(({ names }) => names.length > 0);
  const namedInFull = findNamed(({ names }) => names);
  const named = namedInFull.length > 0 ? namedInFull : findNamed(({ card: name }) => [name.replace(tier, '')]);
  if (named.length === 0) return null;
  // "Amex Gold" says more than "Amex", and two cards of one bank are told apart by the user alone.
  const countWords = ({ names }: NamedCard) => new Set(names.flatMap(wordsOf)).size;
  const most = Math.max(...named.map(countWords));
  const [first, ...others] = named.filter((each) => countWords(each) === most);
  const isIssuer = namesIssuer(payee, reference);
  const isNameAlone = ['', ...first.names.map(tellingWords)].includes(tellingWords(payee));
  if (!isOut) {
    // What was paid too much comes back from the card's bank.
    const isCash = (says(text, cash) || (isNameAlone && says(text, moneyBack))) && (isIssuer || !isShop);
    return isCash ? { ledger: 'CreditRepay', action: 'cash_advance', card: first.card, isSure: false } : null;
  }
  // By direct debit one pays a shop's card, and no shopping.
  const isOfShop = isShop && !isIssuer && !(isNameAlone && says(text, directDebit));
  const isPurchase = !isNameAlone && says(text, purchase);
  if (isOfShop || isPurchase || says(text, otherBusiness) || says(text, withdrawal)) return null;
  const isOwnMove = !says(text, cardAccount) && otherAccounts.some((name) => mentions(text, name) || mentions(name, first.card));
  const isSure =
    namedInFull.length > 0 && others.length === 0 && isNameAlone && !isOwnMove && (isIssuer || !(isShop || says(text, purchase)));
  return { ledger: 'CreditRepay', action: 'repayment', card: first.card, isSure };
}

/** Whether a payment may go to the bank behind a shop's card and not to the shop: "TESCO BANK CREDIT CARD". */
export function namesIssuer(payee: string, reference = ''): boolean {
  return says(payee, issuer) || says(reference, cardAccount);
}

/** Whether a card's own account tells of a bill that was paid. */
export function isBillReceived(payee: string): boolean {
  return says(payee, received);
}

/** Whether a payment's text itself calls it a refund, or a fee that was waived. */
export function saysMoneyBack(text: string): boolean {
  return says(text, moneyBack);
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

/** These say how a bill was paid, or belong to any bank's name. Whatever else stands beside a card's name may be a shop's. */
const COMMON = new Set(
  'a ac account autopay bacs bank bill by card cards co company credit dd ddr debit direct faster finance financial from limited ltd mastercard money no online payment payments plc pymt ref reference refund repayment services standing order the to transfer uk visa'.split(
    ' ',
  ),
);

/** The words by which a payee is told from others; numbers change from payment to payment. */
function tellingWords(payee: string): string {
  return wordsOf(payee)
    .filter((word) => !/\d/.test(word) && !COMMON.has(word))
    .join('');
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
