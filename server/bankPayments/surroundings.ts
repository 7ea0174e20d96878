import { addDays, daysBetween, type Day } from '#domain/dates';
import { fitsPayment, mentions } from '#domain/ledger/bankPayments';
import type { CreditAction, LedgerKind } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import { statementOf } from '#server/core/database';
import { Catalogue } from '#server/merchants/catalogue/catalogue';
import { ledgerDay, selectRecords, type BankRecord } from './bankRecord';
import { USUAL_CHANGE } from './compareRecords';
import { sideOf, type Household, type HouseholdAccount } from './household';
import { payeeKey } from './payees';
import { suggest } from './suggest';
import type { Suggestion } from './suggestedRow';

const LOOK_BACK_DAYS = 45;
const LOOK_AHEAD_DAYS = 15;
/** Over a weekend and a holiday it takes as long until a purchase is booked, and some banks tell of no other day. */
const TYPED_BEFORE_DAYS = 7;
const TYPED_AFTER_DAYS = 3;
/** An instalment may be taken on another day of its month than the first one. */
const HALF_A_MONTH = 15;
const REFUNDED_WITHIN_DAYS = 180;
/** Who types "25" for 24.99 leaves out less than that. */
const WHOLE: Pence = 100;

/** Somebody in a hurry leaves out the pence or the tip: what they type is off by less than this, and never by all of it. */
const mayBeOffBy = (paid: Pence): Pence => Math.min(paid, Math.max(WHOLE, paid * USUAL_CHANGE));

export const isAbout = (typed: Pence, paid: Pence): boolean => Math.abs(typed - paid) < mayBeOffBy(paid);

/** A ledger row that no bank record belongs to: somebody typed it, or a file brought it. */
export interface TypedRow {
  id: number;
  ledger: LedgerKind;
  day: Day;
  pence: Pence;
  name: string;
  card: string;
  action?: CreditAction | null;
  /** One month's part of a purchase that is paid off over months. */
  isInstalment: boolean;
  /** Another payment of its day and payee is missing just as much in its row: somebody has split that in two. */
  isRest: boolean;
  /** The bank tells of its very sum, and hasn't booked that yet. */
  isPending?: boolean;
}

/** A row of which money may have come back, and what was paid at first. */
export interface Purchase {
  id: number;
  paid: Pence;
}

/** A booked payment that stands in no ledger row, and what there is around it that may be about the same money. */
export interface Surroundings {
  record: BankRecord;
  suggestion: Suggestion;
  account?: HouseholdAccount;
  accounts: ReadonlyMap<string, HouseholdAccount>;
  records: readonly BankRecord[];
  /** Those that the user has called other payments. */
  apart: readonly BankRecord[];
  /** Rows of its kind; an equal one that the user has called another payment isn't among them. */
  typed: readonly TypedRow[];
  /** Rows that somebody may have typed for it in a hurry, with about its sum. */
  rounded: readonly TypedRow[];
  /** Spending that looks like the other side of a card's bill. */
  spentBills: readonly TypedRow[];
  /** Purchases of the same payee that the money may be a refund of. */
  purchases: readonly Purchase[];
  /** The user's other account with which the payee's last payment was one. */
  usualPartner: string | null;
  /** In another currency only the user knows what it cost. */
  isForeign: boolean;
  /** The time of this reading. */
  at: string;
}

/** Both accounts have told of it: another bill of the same sum has to find another side. */
const HAS_BOTH_SIDES = `EXISTS (SELECT 1 FROM bank_records AS mirror WHERE mirror.entry_id = bank_records.entry_id AND mirror.role = 'mirror')`;

/**
 * Reads what may be about the same money: by payee, by amount and by day, however long the history is. What the user has
 * called another payment isn't among it.
 */
export function readSurroundings(household: Household, record: BankRecord, at = ''): Surroundings {
  const { store, userId, accounts } = household;
  const isApart = ({ importId, keptApart }: BankRecord) => record.keptApart.includes(importId) || keptApart.includes(record.importId);
  const isRowApart = ({ id }: { id: number }) => record.keptApart.includes(String(id));
  const query = {
    userId,
    payee: record.payeeKey,
    accountId: record.accountId,
    amount: record.amount,
    valuedOn: record.valuedOn,
    from: addDays(record.bookedOn, -LOOK_BACK_DAYS),
    to: addDays(record.bookedOn, LOOK_AHEAD_DAYS),
  };
  const records = new Map(
    [OF_PAYEE, OTHER_SIDES, ADDED_WHILE_PENDING]
      .flatMap((clauses) => selectRecords(store, clauses, query))
      .map((each) => [each.importId, each]),
  );
  records.delete(record.importId);
  const isForeign = record.currency !== household.currency;
  const suggestion = suggest(household, record);
  const account = accounts.get(record.accountId);
  const rows = readTyped(household, record).filter((row) => !isRowApart(row));
  const isAlike = (row: TypedRow) => isOfAccount(row, account, suggestion) && isOfKind(row, account, record, suggestion);
  return {
    record,
    suggestion,
    account,
    accounts,
    records: [...records.values()].filter((each) => !isApart(each)),
    apart: [...records.values()].filter(isApart),
    typed: rows.filter(isAlike),
    rounded: readRounded(household, record).filter((row) => !isRowApart(row) && isAlike(row)),
    spentBills: suggestion.classification.ledger === 'CreditRepay' ? rows.filter((row) => paysCard(household, row, record)) : [],
    purchases: record.amount > 0 && !isForeign ? readPurchases(household, record).filter((row) => !isRowApart(row)) : [],
    usualPartner: readPartner(household, record),
    isForeign,
    at,
  };
}

const USABLE = "user_id = @userId AND booked_on BETWEEN @from AND @to AND import_state NOT IN ('superseded', 'held')";
/** Without a name only the sum and the day tell payments from others. */
const OF_PAYEE = `INDEXED BY bank_records_by_payee WHERE ${USABLE} AND payee_key = @payee AND account_id = @accountId
                  AND (@payee != '' OR (amount = @amount AND valued_on = @valuedOn))`;
const ADDED_WHILE_PENDING = `INDEXED BY bank_records_gone WHERE ${USABLE} AND account_id = @accountId AND gone_at IS NOT NULL
                             AND status = 'pending' AND entry_id IS NOT NULL`;
const OTHER_SIDES = `INDEXED BY bank_records_by_amount WHERE ${USABLE} AND amount = -@amount AND account_id != @accountId
                     AND NOT ${HAS_BOTH_SIDES}`;

/** Of the ledger's own rows: neither a bank nor a brokerage has told of them. */
const IS_FREE = `
  brokerage IS NULL AND lower(category) != 'baseline'
  AND NOT EXISTS (SELECT 1 FROM bank_records WHERE entry_id = entry.id)
  AND NOT EXISTS (SELECT 1 FROM ledger_imports WHERE entry_id = entry.id)`;

/**
 * Rows of the same sum, side and card that no bank record belongs to. For a purchase paid off over months a bank tells of
 * the whole sum, which the first row stands for, or of each month's part.
 */
function readTyped({ store, userId, currency }: Household, record: BankRecord): TypedRow[] {
  const [first, last] = spanOf(record);
  // The amount of a payment abroad is known to the user alone: there the name has to do.
  const hasAmount = record.currency === currency;
  const rows = statementOf(
    store,
    `SELECT id, ledger, day, iif(isInstalment, pence, total) AS pence, name, card, action, isInstalment,
            EXISTS (SELECT 1 FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries AS other ON other.id = entry_id
                    WHERE bank_records.user_id = @userId AND account_id = @accountId AND payee_key = @payee AND entry_id IS NOT NULL
                      AND role IS NULL AND other.day = entry.day AND abs(amount) - other.pence = entry.pence) AS isRest
       FROM (SELECT ledger_entries.*, ifnull(ledger_spreads.pence, ledger_entries.pence) AS total,
                    spread_id IS NOT NULL AND @hasAmount AND abs(ledger_entries.pence - @pence) <= 1 AS isInstalment
             FROM ledger_entries LEFT JOIN ledger_spreads ON ledger_spreads.id = spread_id
             WHERE ledger_entries.user_id = @userId AND day BETWEEN @monthBefore AND @monthAfter
               AND (day BETWEEN @from AND @billsTo OR spread_id IS NOT NULL OR loan_id IS NOT NULL)) AS entry
       WHERE (isInstalment OR (ifnull(spread_part, 1) = 1 AND (NOT @hasAmount OR total IN (@pence, @pendingPence))
                               -- A loan's payment is typed for its month, and collected on another day of that. A bill reaches
                               -- its card some days after it was paid, and that day may stand in the ledger.
                               AND (day BETWEEN @from AND iif(ledger = 'CreditRepay', @billsTo, @to) OR loan_id IS NOT NULL)))
         AND ${IS_FREE}
         -- The bank has told of the whole purchase at once.
         AND NOT (isInstalment AND EXISTS (SELECT 1 FROM ledger_entries AS other JOIN bank_records ON entry_id = other.id
                                           WHERE other.spread_id = entry.spread_id AND abs(amount) = total))`,
  ).all({
    userId,
    accountId: record.accountId,
    payee: record.payeeKey,
    pence: Math.abs(record.amount),
    pendingPence: Math.abs(record.pendingAmount ?? record.amount),
    hasAmount: hasAmount ? 1 : 0,
    from: addDays(first, -TYPED_BEFORE_DAYS),
    to: addDays(last, TYPED_AFTER_DAYS),
    billsTo: addDays(last, TYPED_BEFORE_DAYS),
    monthBefore: addDays(first, -HALF_A_MONTH),
    monthAfter: addDays(last, HALF_A_MONTH),
  }) as TypedRow[];
  return hasAmount ? rows : rows.filter(({ name }) => payeeKey(name) === record.payeeKey);
}

/** Rows of about the same sum. Files know each sum, and of a payment abroad only the user does. */
function readRounded({ store, userId, currency }: Household, record: BankRecord): TypedRow[] {
  if (record.currency !== currency) return [];
  const [first, last] = spanOf(record);
  const pence = Math.abs(record.amount);
  return statementOf(
    store,
    `SELECT id, ledger, day, pence, name, card, action, 0 AS isInstalment, 0 AS isRest,
            EXISTS (SELECT 1 FROM bank_records INDEXED BY bank_records_by_amount
                    WHERE user_id = @userId AND amount = entry.pence * @direction AND booked_on BETWEEN @from AND @to
                      AND account_id = @accountId AND status = 'pending' AND gone_at IS NULL) AS isPending
       FROM ledger_entries AS entry
       WHERE user_id = @userId AND day BETWEEN @from AND @to
         AND abs(pence - @pence) < @mayBeOffBy AND pence NOT IN (@pence, @pendingPence)
         -- Nothing is bought after it was booked, but people type it the next morning, and whole sums even later.
         AND (day <= @nextDay OR (pence % ${WHOLE} = 0 AND abs(pence - @pence) < ${WHOLE}))
         AND spread_id IS NULL AND ${IS_FREE}
         AND NOT EXISTS (SELECT 1 FROM file_payments WHERE entry_id = entry.id)`,
  ).all({
    userId,
    accountId: record.accountId,
    direction: Math.sign(record.amount),
    pence,
    pendingPence: Math.abs(record.pendingAmount ?? record.amount),
    mayBeOffBy: mayBeOffBy(pence),
    nextDay: addDays(record.bookedOn, 1),
    from: addDays(first, -TYPED_BEFORE_DAYS),
    to: addDays(last, TYPED_AFTER_DAYS),
  }) as TypedRow[];
}

/** A card's bill may stand in the ledger as spending with another card, named like the bank that got it. */
function paysCard({ accounts, names, debitCards }: Household, { ledger, card, name }: TypedRow, record: BankRecord): boolean {
  const account = accounts.get(record.accountId);
  const named = names.creditCards.find((each) => each.card === account?.card);
  const isSpent = record.amount > 0 && ledger === 'Spending' && debitCards.includes(card);
  return isSpent && named !== undefined && named.names.some((each) => mentions(name, each));
}

/** Money onto a credit card is a bill or money back, and no row of one is taken for the other. */
function isOfKind(row: TypedRow, account: HouseholdAccount | undefined, record: BankRecord, suggestion: Suggestion): boolean {
  if (!fitsPayment(row, sideOf(account, record))) return false;
  if (record.amount < 0 || !account?.isCredit) return true;
  const isMoneyBack = suggestion.classification.ledger === 'Income';
  if (row.ledger !== 'Income') return !isMoneyBack;
  return isNamedAlike(row, { record, suggestion }) || (isMoneyBack && row.card === account.card);
}

/** Whether a row can stand for a payment of this account, by its card. The user may have chosen another one for a payee. */
function isOfAccount({ ledger, card }: TypedRow, account: HouseholdAccount | undefined, { classification }: Suggestion): boolean {
  if (!account?.card || (ledger === classification.ledger && card === classification.card)) return true;
  if (ledger === 'Income') return card === '' || (account.isCredit && card === account.card);
  return card === account.card || (!account.isCredit && ledger !== 'Spending');
}

/** One that an amount owed holds is no help: with another price the card would owe the same. */
function readPurchases({ store, userId, accounts }: Household, record: BankRecord): Purchase[] {
  return statementOf(
    store,
    `SELECT DISTINCT ledger_entries.id, -amount AS paid
       FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries ON ledger_entries.id = entry_id
       WHERE bank_records.user_id = @userId AND account_id = @accountId AND payee_key = @payeeKey AND booked_on BETWEEN @from AND @to
         AND ifnull(pending_on, valued_on) <= @day AND entry_id IS NOT NULL AND amount < 0 AND role IS NULL
         AND ledger = 'Spending' AND spread_id IS NULL AND pence >= @refund
         AND day > (SELECT ifnull(max(day), 0) FROM ledger_entries
                    WHERE user_id = @userId AND card = @card AND ledger = 'CreditRepay' AND category = 'baseline')
       ORDER BY day DESC LIMIT 10`,
  ).all({
    userId,
    accountId: record.accountId,
    payeeKey: record.payeeKey,
    from: addDays(record.bookedOn, -REFUNDED_WITHIN_DAYS),
    // A purchase may be booked later than its refund.
    to: addDays(record.bookedOn, LOOK_AHEAD_DAYS),
    day: record.bookedOn,
    refund: record.amount,
    card: accounts.get(record.accountId)?.card ?? '',
  }) as Purchase[];
}

/** The account whose record was one with the payee's last payment in this direction. */
function readPartner({ store, userId }: Household, { payeeKey, amount, accountId }: BankRecord): string | null {
  const last = (index: string, link: string) =>
    `SELECT import_id, booked_on, entry_id, mate_id, account_id FROM bank_records INDEXED BY ${index}
     WHERE user_id = @userId AND account_id = @accountId AND payee_key = @payeeKey AND ${link} IS NOT NULL AND sign(amount) = @direction
     ORDER BY booked_on DESC LIMIT 1`;
  const partner = statementOf(
    store,
    `SELECT other.account_id || ' ' || other.payee_key
     FROM (SELECT * FROM (${last('bank_records_linked', 'entry_id')}) UNION ALL SELECT * FROM (${last('bank_records_moved', 'mate_id')})) AS mine
          JOIN bank_records AS other ON (other.import_id = mine.mate_id OR other.entry_id = mine.entry_id) AND other.account_id != mine.account_id
     ORDER BY mine.booked_on DESC LIMIT 1`,
  )
    .pluck()
    .get({ userId, accountId, payeeKey, direction: Math.sign(amount) });
  return (partner as string | undefined) ?? null;
}

/** The days that a bank may mean. */
const datesOf = (record: BankRecord): readonly Day[] => [record.valuedOn, record.bookedOn, ledgerDay(record)];

function spanOf(record: BankRecord): [first: Day, last: Day] {
  const dates = datesOf(record);
  return [Math.min(...dates), Math.max(...dates)];
}

export function daysApart({ day }: TypedRow, record: BankRecord): number {
  return Math.min(...datesOf(record).map((date) => Math.abs(daysBetween(day, date))));
}

/** Of two payments the nearer one is meant: a day says as much as a pound. */
export function distanceFrom(row: TypedRow, record: BankRecord): number {
  return daysApart(row, record) + Math.abs(row.pence - Math.abs(record.amount)) / WHOLE;
}

export const isWhole = ({ pence }: TypedRow): boolean => pence % WHOLE === 0;

export function isNamedAlike(
  row: TypedRow,
  { record, suggestion: { classification } }: Pick<Surroundings, 'record' | 'suggestion'>,
): boolean {
  if (row.ledger !== 'Spending' && row.ledger !== 'Income')
    return row.ledger === classification.ledger && row.name === classification.merchant;
  const name = payeeKey(row.name);
  return name !== '' && [record.payeeKey, payeeKey(classification.merchant)].includes(name);
}

/** By what a row is called somebody may have meant this payment: people write "Pret" for "PRET A MANGER". */
export function mayBeMeant(row: TypedRow, around: Pick<Surroundings, 'record' | 'suggestion'>): boolean {
  return isNamedAlike(row, around) || mentions(around.record.counterparty, row.name);
}

/**
 * Whether a row with about its sum may be this payment. Who leaves out the pence often types what was bought: so a round sum may be any
 * payment, unless it names a known shop and another one was paid.
 */
export function mayBeRounded(row: TypedRow, around: Pick<Surroundings, 'record' | 'suggestion'>): boolean {
  if (mayBeMeant(row, around)) return true;
  const shop = Catalogue.named(row.name)?.hash;
  const isOfShop = !shop || shop === Catalogue.named(around.suggestion.classification.merchant)?.hash;
  return isOfShop && isWhole(row) && !row.isPending && Math.abs(row.pence - Math.abs(around.record.amount)) < lastPlaceOf(row.pence);
}

/** What the last digit that isn't a nought stands for: "Coffee 6" is off by less than 1.00, "Salary 2400" by less than 100.00. */
const lastPlaceOf = (pence: Pence): Pence => 10 ** /0*$/.exec(String(pence))![0].length;
