import { addDays, dateOf, formatIsoDay, monthOf, parseIsoDay, twoDigits, type Day } from '#domain/dates';
import { toPence, type Pence } from '#domain/money';
import type { BankTransaction } from '#server/bankPayments/bankRecord';
import type { AccountReading, GrantedAccount, KnownAccount } from '../aggregator';
import { timeZoneOf } from './countries';

interface Amount {
  amount: string;
  currency: string;
}

type Words = string | null;

/** Of a payment what Lumeto reads. Each bank leaves out whatever it likes. */
export interface Transaction {
  transactionId?: Words;
  internalTransactionId?: Words;
  bookingDate?: Words;
  bookingDateTime?: Words;
  valueDate?: Words;
  valueDateTime?: Words;
  transactionAmount: Amount;
  creditorName?: Words;
  ultimateCreditor?: Words;
  debtorName?: Words;
  ultimateDebtor?: Words;
  remittanceInformationUnstructured?: Words;
  remittanceInformationUnstructuredArray?: string[] | null;
  remittanceInformationStructured?: Words;
  remittanceInformationStructuredArray?: string[] | null;
  additionalInformation?: Words;
  /** What kind of payment it is, in the bank's language. */
  proprietaryBankTransactionCode?: Words;
}

export interface Balance {
  balanceAmount: Amount;
  balanceType: string;
  creditLimitIncluded?: boolean;
}

export interface AccountDetails {
  iban?: Words;
  bban?: Words;
  maskedPan?: Words;
  resourceId?: Words;
  currency: string;
  ownerName?: Words;
  displayName?: Words;
  name?: Words;
  product?: Words;
  details?: Words;
}

/** What is there before what may be spent: on a card that is the rest of its limit. */
const BALANCES = ['interimBooked', 'closingBooked', 'expected', 'information', 'interimAvailable', 'closingAvailable', 'openingBooked'];

function chooseBalance(balances: readonly Balance[]): Amount | undefined {
  const rank = ({ balanceType, creditLimitIncluded }: Balance) =>
    (BALANCES.indexOf(balanceType) + 1 || BALANCES.length + 1) + (creditLimitIncluded ? BALANCES.length : 0);
  return balances.toSorted((one, other) => rank(one) - rank(other))[0]?.balanceAmount;
}

export function toAccount(id: string, details: AccountDetails): GrantedAccount {
  const { iban, bban, maskedPan, resourceId, currency, ownerName, displayName, name, product } = details;
  return {
    id,
    // Accounts in several currencies may share a number.
    number: `${iban || bban || maskedPan || resourceId || id} ${currency}`,
    name: [displayName, name, product, details.details].find((words) => words && words !== ownerName) ?? 'Account',
    currency,
  };
}

/** Three accounts may all be called "KÄYTTÖTILI": then the end of the number is told as well. */
export function ofOneBank(accounts: readonly GrantedAccount[], country: string | undefined): GrantedAccount[] {
  const timeZone = timeZoneOf(country);
  return accounts.map((account) => {
    const isAlone = accounts.filter(({ name }) => name === account.name).length === 1;
    const name = isAlone ? account.name : `${account.name} ${account.number.split(' ')[0]!.slice(-4)}`;
    return { ...account, name, timeZone };
  });
}

/** Cards of SEB Kort: what was bought is told above zero, and so is what is owed. */
const COUNTS_DEBTS = /^SEB_(?:KORT|CARD)_/;
/** The National Bank of Greece: what isn't booked yet is told above zero, whichever way it goes. */
const HIDES_SIGNS = /_ETHNGR/;

/** What an account shows since a day, or since its oldest payment: banks go back as far as they like. */
export function toReading(
  since: Day,
  account: KnownAccount,
  balances: readonly Balance[],
  booked: readonly Transaction[],
  pending: readonly Transaction[],
): AccountReading {
  const balance = chooseBalance(balances.filter(({ balanceAmount }) => balanceAmount.currency === account.currency));
  const transactions = [...toTransactions('booked', booked, account), ...toTransactions('pending', pending, account)].filter(
    ({ bookedOn }) => bookedOn >= since,
  );
  const [oldest = since] = transactions.flatMap(({ status, bookedOn }) => (status === 'booked' ? bookedOn : [])).toSorted();
  const sign = COUNTS_DEBTS.test(account.institutionId) ? -1 : 1;
  return { balance: balance ? toPence(sign * Number(balance.amount)) : null, transactions, since: oldest };
}

/** What a bank's own amount has to be multiplied with, so that money going out is negative. */
function signOf(
  status: BankTransaction['status'],
  { institutionId }: KnownAccount,
  { debtorName, transactionAmount }: Transaction,
): 1 | -1 {
  if (COUNTS_DEBTS.test(institutionId)) return -1;
  // Money that comes names who pays it.
  const isHidden = status === 'pending' && HIDES_SIGNS.test(institutionId) && !transactionAmount.amount.startsWith('-');
  return isHidden && !tidy(debtorName) ? -1 : 1;
}

/** Leaves out what has no day yet, and what is told in another currency than the account's: both mostly come again when they are booked. */
function toTransactions(status: BankTransaction['status'], shown: readonly Transaction[], account: KnownAccount): BankTransaction[] {
  const ids = shown.map(({ transactionId }) => tidy(transactionId));
  return shown.flatMap((transaction, index) => {
    const { transactionAmount, internalTransactionId, remittanceInformationUnstructured: text } = transaction;
    // Entercard's word for what a payment abroad costs.
    const billed = /^billingAmount: (-?[\d.]+)$/.exec(text ?? '')?.[1];
    const booked = dayIn(transaction.bookingDate, transaction.bookingDateTime);
    const valued = dayIn(transaction.valueDate, transaction.valueDateTime);
    const bookedOn = booked ?? valued;
    if (!bookedOn || (!billed && transactionAmount.currency !== account.currency)) return [];
    const ownId = ids.filter((id) => id === ids[index]).length === 1 ? ids[index] : '';
    const id = ownId || tidy(internalTransactionId);
    const amount = toPence(signOf(status, account, transaction) * Number(billed ?? transactionAmount.amount));
    // Shops check cards with payments of nothing.
    if (!amount) return [];
    const { purchasedOn, ...said } = describe(transaction, amount, bookedOn);
    // Some banks value a card's payment on the day of its bill.
    const valuedOn = Math.min(valued ?? purchasedOn, purchasedOn);
    return [{ ...(id ? { id } : {}), status, bookedOn, valuedOn, amount, ...said }];
  });
}

/** Banks write a few hundred letters, and the patterns below take long for many thousands. */
const LONGEST_TEXT = 2000;

/** Where banks put the payee into a text of their own. Lines are kept apart. */
const SENTENCES = [
  // Virgin Money: "Card 12, Tesco Express", "FPS, Joe Bloggs, Dinner".
  /^(?:FPS|MOB|(?:Card|WLT) \d+), (?<payee>[^,]+)(?:, (?<reference>.+))?$/,
  // ABN AMRO: "BEA, Betaalpas", "CCV*Bakkerij,PAS123".
  /^BEA, .+\n(?:CCV\*)?(?<payee>.+),PAS\d+/,
  // KBC and CBC, where the town follows the shop.
  /^(?<payee>.+?)(?: [A-Z]{2}\d{4} .+?)? (?:Betaling met|Paiement) /,
  // BNP Paribas Fortis.
  /^(?:.*, )?narrative: \['(?<payee>[^']+)'/,
  // Most French banks: "CARTE 03/07 BOULANGERIE", "PAIEMENT PAR CARTE X1234 BOULANGERIE 03/07".
  /^(?:ANN |PAIEMENT PAR )?CARTE(?: X\d{4})?(?: \d\d\/\d\d)?\s(?<payee>.+?)(?: \d\d\/\d\d)?$/,
  /^(?:PRLV|VIR(?: INST)?) (?<payee>.+?)(?:  (?<reference>.+))?$/,
  // Belgian cards.
  /^BETALING (?:VIA|MET) BANCONTACT (?<payee>.+)/,
  // Bankinter.
  /^\/Txt\/(?:\w\|)?(?<payee>[^;]+)(?:;(?<reference>.+))?/,
  // Revolut in Spain.
  /^Bizum payment (?:from|to): (?<payee>.+)(?:\n(?<reference>.+))?/,
  // easybank: "Bezahlung Karte MC/000001234POS 1234 K001 12.12. 23:59GASTHAUS\\\\WIEN".
  /^Bezahlung Karte .+ \d\d:\d\d(?<payee>[^\\]+)/,
  // Hype.
  /^PAGAMENTO PRESSO (?<payee>.+)/,
  /^(?:DENARO|HAI) (?:INVIATO|RICEVUTO) (?:UN BONIFICO )?(?:A|DA) (?<payee>.+?) - (?<reference>.+)/,
  // Bank of Ireland: "POSC12MAR MURPHYS".
  /^POSC?\d\d[A-Z]{3} (?<payee>.+)/,
  // LHV: "(..1234) 2025-01-02 09:32 Kohvik\\Poordi 3\\Tallinn".
  /^\(\.\.\d{4}\) [-\d]+ [:\d]+ (?<payee>[^\\]+)/,
];

interface Said {
  counterparty: string;
  reference: string;
  purchasedOn: Day;
}

function describe(transaction: Transaction, amount: Pence, bookedOn: Day): Said {
  const { remittanceInformationUnstructuredArray: lines, remittanceInformationStructuredArray: structuredLines } = transaction;
  const name =
    amount < 0
      ? tidy(transaction.ultimateCreditor) || tidy(transaction.creditorName)
      : tidy(transaction.ultimateDebtor) || tidy(transaction.debtorName);
  // The text is cut off where the lines go on.
  const texts = [
    lines?.join('\n'),
    transaction.remittanceInformationUnstructured,
    transaction.remittanceInformationStructured,
    structuredLines?.join('\n'),
    transaction.additionalInformation,
    transaction.proprietaryBankTransactionCode,
  ];
  const text = (texts.find((each) => tidy(each)) ?? '').slice(0, LONGEST_TEXT);
  const said = tidy(text);
  if (name) return { counterparty: name, reference: said === name ? '' : said, purchasedOn: bookedOn };
  const purchasedOn = findPurchaseDay(text, bookedOn);
  const { payee, reference } = SENTENCES.map((sentence) => sentence.exec(text)?.groups).find(Boolean) ?? {};
  if (payee) return { counterparty: tidy(payee), reference: tidy(reference), purchasedOn };
  const first = tidy((lines ?? structuredLines)?.[0]) || said;
  return { counterparty: first, reference: said.slice(first.length).trim(), purchasedOn };
}

const LONGEST_BOOKING_DAYS = 7;
const MONTHS = 'JAN FEB MAR APR MAY JUN JUL AUG SEP OCT NOV DEC'.split(' ');

/** Banks that put the payee into a text mostly put the day there, too: "03/07", "12.12. 23:59", "12MAR", "2026-05-18". */
function findPurchaseDay(text: string, bookedOn: Day): Day {
  const days = Array.from({ length: LONGEST_BOOKING_DAYS + 1 }, (_, before) => addDays(bookedOn, -before));
  const isTold = (day: Day) => {
    const [month, date] = [twoDigits(monthOf(day)), twoDigits(dateOf(day))];
    const spellings = [formatIsoDay(day), `${date}/${month}`, `${date}.${month}.`, date + MONTHS[monthOf(day) - 1]];
    return spellings.some((spelling) => text.includes(spelling));
  };
  return days.find(isTold) ?? bookedOn;
}

function dayIn(...times: (Words | undefined)[]): Day | null {
  return parseIsoDay(times.find(Boolean)?.slice(0, 10) ?? '');
}

/** What stands where a bank has nothing to say is nothing. */
function tidy(words: Words | undefined): string {
  const text = (words ?? '').replaceAll(/\s+/g, ' ').trim();
  return /^not ?provided$/i.test(text) ? '' : text;
}
