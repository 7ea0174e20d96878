import type { CreditAction } from './entry';
import { mentions, wordsOf, type AccountSide } from './bankPayments';

/** A credit card of the user's, and what its issuer may be called in a payment's text: the card's name, its bank's. */
export interface NamedCard {
  card: string;
  names: readonly string[];
}

/** By what a payment's text may name the user's accounts. */
export interface AccountNames {
  creditCards: readonly NamedCard[];
  /** Debit cards, and their banks; accounts without a card stand there by their ids. */
  others: readonly NamedCard[];
}

export interface CardPayment extends AccountSide {
  /** The card of the account that tells of the payment. */
  card?: string | null;
  payee: string;
  reference?: string;
  /** Whether the payee is known to sell things. */
  isShop: boolean;
  names: AccountNames;
  /** The credit card whose bills the payee was paid before. */
  billedCard?: string;
}

/** Income is money back onto the card: a refund, or a fee that was waived. */
export type CardMovement = {
  /** Empty for a bill that may be any card's. */
  card: string;
  isSure: boolean;
} & ({ ledger: 'CreditRepay'; action: CreditAction } | { ledger: 'Income'; action?: undefined });

/** What a card's issuer writes for money that reached it, and nobody for a purchase, in English and then from Germany to Norway. */
const received = [
  'payment received|thank you|direct debit|lastschrift|einzahlung|ausgleich kreditkarte|erhalten besten dank|prelevement|addebito in c c',
  'pagamento ricevuto|pagamento recebido|pago recibido|geincasseerd vorig saldo|sp[lł]ata|betalt bg|inbetalning|indbetaling|innbetaling',
];

/** What banks write, whoever is paid. */
const meanings = {
  /** A purchase may be called a card payment, and that pays no bill. */
  bill: phrases('(?<!(?<!credit )card |contactless |mobile )payment|repayment|ddr|autopay|pymt', ...received),
  received: phrases(...received),
  moneyBack: phrases(
    'refund|refunded|reversal|reversed|cashback|cash back|fee|interest|statement credit|credit for|disputed?|chargeback|adjustment',
    '\\w*erstattung|storno|remboursement|rimborso|reembolso|devolucion|devolucao|estorno|terugbetaling|zwrot|retur',
    'aterbetalning|refundering|refusjon',
  ),
  /** A bill that bounced is owed again, and the money is back: it comes to the same. */
  cash: phrases(
    'cash advance|cash withdrawal|atm|money transfer|balance transfer|balance refund',
    '(?:returned|unpaid|rejected) (?:payment|direct debit)|(?:payment|direct debit) (?:returned|unpaid|rejected)',
  ),
  cost: phrases('fee|interest'),
  withdrawal: phrases('cash withdrawal|atm|cashback'),
  directDebit: phrases('direct debit'),
  /** Nobody pays a bill so, or hardly ever. */
  purchase: phrases('(?<!credit )card (?:payment|purchase)|contactless|visa (?:debit|payment|purchase)|point of sale'),
  /** What a card's bank sells beside its card. */
  otherBusiness: phrases('loans?|mortgages?|insurance|savings|isa|pension'),
  /** What a current account's bank writes for the bill of a card, often without naming that. */
  cardBill: phrases(
    'credit card (?:bill|statement)|credit crd|int card services',
    'kreditkarten? ?abrechnung|(?:visa|mastercard) (?:monats)?abrechnung',
    'releve (?:de |differe )?carte|addebito carta (?:di )?credito|(?:liquidacion|recibo) (?:de )?tarjeta|sp[lł]ata karty',
    'pagamento cartao (?:de )?credito|credit ?card ?afrekening|kreditt?korts?(?:faktura|regning|afregning)',
  ),
  /** The names of British direct debits end after 18 letters: "HALIFAX CREDIT CAR". */
  cardAccount: phrases('credit c(?:ar?d?)?|card services|payment to .*card ending'),
};
type Meaning = keyof typeof meanings;

/** Behind a name these make a shop the issuer of its card; in front of it they only say how somebody paid. */
const issuer = phrases('(?<=. )(?:credit card|card services|bank|finance|financial|money|visa|mastercard)');
/** A shop's card is paid its bills, and the shop for shopping: "JOHN LEWIS CARD 5544". */
export const shopsCard = /\w(?<!debit|gift) card[ \d]*$/i;
/** People call a card "Amex Gold", and its bill says "AMERICAN EXPRESS". The bank may have other business with them, though. */
const tier = /\s+(?:gold|platinum|silver|black|green|blue|classic|premium|preferred|rewards?|cashback)\b.*$/i;

/** What a payment onto, from or towards a credit card is; null where it has to do with none, or is a purchase. */
export function tellCardMovement(payment: CardPayment): CardMovement | null {
  const { isOut, isCredit, card, payee, reference = '', names, billedCard } = payment;
  const said = readMeanings(`${payee} ${reference}`);
  if (isCredit && card) return isOut ? tellFrom(card, said) : tellOnto(card, said, payment);
  const isBilled = isOut && names.creditCards.some((each) => each.card === billedCard);
  const named = findNamedCard(payment) ?? (isBilled ? { card: billedCard!, isCertain: true, isAlone: true } : null);
  const movement = named && (isOut ? tellTowards(named, said, payment) : tellBack(named, said, payment));
  return movement ?? (isOut ? tellUnnamedBill(payment, said) : null);
}

/** "DKB AG, Kreditkartenabrechnung" pays the "DKB Visa", or else the only card there is. Of several nobody knows which. */
function tellUnnamedBill({ payee, reference = '', names: { creditCards } }: CardPayment, said: ReadonlySet<Meaning>): CardMovement | null {
  const words = new Set(wordsOf(`${payee} ${reference}`).filter((word) => !COMMON.has(word)));
  const alike = creditCards.filter(({ names }) => names.flatMap(wordsOf).some((word) => words.has(word)));
  // "HALIFAX CREDIT CARD" pays none but a Halifax card.
  const isBill = said.has('cardBill') || (alike.length > 0 && says(payee, meanings.cardAccount));
  if (!isBill || creditCards.length === 0) return null;
  const [{ card }, ...others] = alike.length > 0 ? alike : creditCards;
  return { ledger: 'CreditRepay', action: 'repayment', card: others.length > 0 ? '' : card, isSure: alike.length === 1 };
}

function readMeanings(text: string): ReadonlySet<Meaning> {
  const words = wordsOf(text).join(' ');
  return new Set((Object.keys(meanings) as Meaning[]).filter((meaning) => meanings[meaning].test(words)));
}

/** A fee for cash is a cost like others. */
function tellFrom(card: string, said: ReadonlySet<Meaning>): CardMovement | null {
  return said.has('cash') && !said.has('cost') ? { ledger: 'CreditRepay', action: 'cash_advance', card, isSure: false } : null;
}

function tellOnto(card: string, said: ReadonlySet<Meaning>, { payee, reference = '', isShop, names }: CardPayment): CardMovement {
  const own = names.creditCards.find((each) => each.card === card)?.names ?? [card];
  const isBill = said.has('bill');
  const isOfIssuer = says(payee, issuer) || (isBill && own.some((name) => mentions(`${payee} ${reference}`, name)));
  if (said.has('moneyBack') || (isShop && !isOfIssuer)) return { ledger: 'Income', card, isSure: false };
  return { ledger: 'CreditRepay', action: 'repayment', card, isSure: isBill };
}

interface Named {
  card: string;
  /** By a name of its own, and no other card bears it. */
  isCertain: boolean;
  /** The payee says nothing beside the name. */
  isAlone: boolean;
}

/** The card that a payment's text names, or whose bank. */
function findNamedCard({ payee, reference = '', names: { creditCards } }: CardPayment): Named | null {
  const find = (namesOf: (card: NamedCard) => readonly string[]) =>
    creditCards
      .map((each) => ({ card: each.card, names: namesOf(each).filter((name) => mentions(`${payee} ${reference}`, name)) }))
      .filter(({ names }) => names.length > 0);
  const inFull = find(({ names }) => names);
  const named = inFull.length > 0 ? inFull : find(({ card }) => [card.replace(tier, '')]);
  if (named.length === 0) return null;
  // "Amex Gold" says more than "Amex", and two cards of one bank are told apart by the user alone.
  const countWords = ({ names }: NamedCard) => new Set(names.flatMap(wordsOf)).size;
  const most = Math.max(...named.map(countWords));
  const [first, ...others] = named.filter((each) => countWords(each) === most);
  const isAlone = ['', ...first.names.map(tellingWords)].includes(tellingWords(payee));
  return { card: first.card, isCertain: inFull.length > 0 && others.length === 0, isAlone };
}

/** What was paid too much comes back from the card's bank. */
function tellBack({ card, isAlone }: Named, said: ReadonlySet<Meaning>, { payee, reference, isShop }: CardPayment): CardMovement | null {
  const isCash = said.has('cash') || (isAlone && said.has('moneyBack'));
  if (!isCash || (isShop && !namesIssuer(payee, reference))) return null;
  return { ledger: 'CreditRepay', action: 'cash_advance', card, isSure: false };
}

function tellTowards(named: Named, said: ReadonlySet<Meaning>, payment: CardPayment): CardMovement | null {
  const { card, isCertain, isAlone } = named;
  const isIssuer = namesIssuer(payment.payee, payment.reference) || says(payment.payee, shopsCard);
  // By direct debit one pays a shop's card, and no shopping.
  const isOfShop = payment.isShop && !isIssuer && !(isAlone && said.has('directDebit'));
  const isPurchase = said.has('purchase') && !isAlone;
  if (isOfShop || isPurchase || said.has('otherBusiness') || said.has('withdrawal')) return null;
  const isBill = isIssuer || !(payment.isShop || said.has('purchase'));
  const isSure = isCertain && isAlone && isBill && !isOwnMove(card, said, payment);
  return { ledger: 'CreditRepay', action: 'repayment', card, isSure };
}

/** Another account of the user's has that name too, and the money may be on its way there. */
function isOwnMove(card: string, said: ReadonlySet<Meaning>, { card: own, payee, reference = '', names }: CardPayment): boolean {
  const others = names.others.flatMap((each) => (each.card === own ? [] : each.names));
  return !said.has('cardAccount') && others.some((name) => mentions(`${payee} ${reference}`, name) || mentions(name, card));
}

/** Whether a payment may go to the bank behind a shop's card and not to the shop: "TESCO BANK CREDIT CARD". */
export function namesIssuer(payee: string, reference = ''): boolean {
  return says(payee, issuer) || says(reference, meanings.cardAccount);
}

/** Whether a card's own account tells of a bill that was paid. */
export function isBillReceived(payee: string): boolean {
  return says(payee, meanings.received);
}

/** Whether a current account's bank calls a payment the bill of a card. */
export function isCardBill(text: string): boolean {
  // Most texts say nothing of cards, and a file has many.
  return /[ck]art|crd|card|kort|tarjeta|visa/i.test(text) && says(text, meanings.cardBill);
}

/** Whether a payment's text itself calls it a refund, or a fee that was waived. */
export function saysMoneyBack(text: string): boolean {
  return says(text, meanings.moneyBack);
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

/** The words by which a payee is told from others. Numbers change from payment to payment. */
function tellingWords(payee: string): string {
  return wordsOf(payee)
    .filter((word) => !/\d/.test(word) && !COMMON.has(word))
    .join('');
}
