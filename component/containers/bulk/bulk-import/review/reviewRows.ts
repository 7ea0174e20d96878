import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { FilePayment } from '#domain/bulkImport';
import { addDays, daysBetween, formatDay, parseDay, type Day } from '#domain/dates';
import { isPayment, type LedgerEntry } from '#domain/ledger/entry';
import { findOpeningDay } from '#domain/ledger/openingBalance';
import { saysDay } from '#domain/merchantText';
import type { MappedRows } from '../rows/mappedRows';
import { findMarks } from '../rows/markedRows';
import { findFilePayments } from './filePayments';
import type { CsvValue, ImportSession, ReviewRowEdits } from '../session/importSession';
import { describeWayOut } from '../steps/checks';
import { getMerchantCategoryValue, getMerchantChoice, getValidCategory } from '../session/merchantChoices';

/** A payment as it will stand in the ledger. */
export interface ReviewTransaction extends ReviewRowEdits {
  /** In the review, from 1. */
  index: number;
  /** In the file, from 0. */
  rowIndex: number;
  /** The cell, for an amount that couldn't be read. */
  amountText: string;
  value: CsvValue | null;
  /** Of the account that tells of it; a card's bill is mostly told by another one. */
  accountCard: string;
  /** Taken for a card's bill though its text doesn't say so. */
  isDoubtfulBill: boolean;
  inFile: FilePayment;
  /** Not yet, as the file says, or no payment at all. */
  isUnpaid: boolean;
}

export function getReviewTransactions(session: ImportSession, rows: MappedRows): ReviewTransaction[] {
  return readReview(session, rows).coming;
}

/** What would be imported, and what somebody has taken out of the review. */
export function readReview(session: ImportSession, rows: MappedRows): Record<'coming' | 'leftOut', ReviewTransaction[]> {
  const payments = findFilePayments(rows, session.rowCount);
  const isUnpaid = findMarks(session);
  const countedRows = FinancialState.TRANSACTION.LIST.filter((row) => !isPayment(row));
  const read = (row: number, position: number) => ({
    ...getReviewTransaction(session, rows, row, position, countedRows),
    ...{ inFile: payments[row], isUnpaid: isUnpaid(row) },
  });
  return { coming: rows.visible.map(read), leftOut: rows.leftOut.map(read) };
}

/** When somebody has counted what the opening balance is, or last what is owed on a credit card. */
function findCountedDay(countedRows: readonly LedgerEntry[], card: string): Day | null {
  if (!UserState.CARDS.CREDIT.includes(card)) return findOpeningDay(countedRows);
  const days = countedRows.flatMap((row) => (row.card === card ? (parseDay(row.date) ?? []) : []));
  return days.length ? Math.max(...days) : null;
}

/** Over a weekend and a holiday it takes as long until a purchase is booked. */
const LONGEST_DELAY_DAYS = 5;

/**
 * Many banks date a purchase by its booking, and write into its text when it was made: "ON 10/01", "01OCT". What was pending when its
 * account was counted has that day, for the sum that was told holds it.
 */
function findPaidDay(booked: Day, text: string, counted: Day | null): Day {
  for (let day = counted ?? booked; day < booked && daysBetween(day, booked) <= LONGEST_DELAY_DAYS; day = addDays(day, -1)) {
    if (saysDay(text, day)) return day;
  }
  return booked;
}

function getReviewTransaction(
  session: ImportSession,
  rows: MappedRows,
  row: number,
  position: number,
  countedRows: readonly LedgerEntry[],
): Omit<ReviewTransaction, 'inFile' | 'isUnpaid'> {
  const value = rows.getMerchantValue(row);
  const day = rows.getDay(row);
  const { pence } = rows.getAmount(row);
  const movement = rows.getCardMovement(row);
  const edits = session.reviewEdits.get(row);
  const accountCard = rows.getAccountCard(row);
  const mode = edits?.mode ?? rows.getLedgerMode(row) ?? 'spending';
  const mayBePending = mode === 'spending' || (mode === 'creditRepayment' && !UserState.CARDS.CREDIT.includes(accountCard));
  const paidDay = day && mayBePending ? findPaidDay(day, value?.rawValue ?? '', findCountedDay(countedRows, accountCard)) : day;
  const mapped: ReviewRowEdits = {
    merchant: rows.getText('merchant', row),
    merchantHash: value ? getMerchantChoice(session, value).hash : '',
    category: value ? getMerchantCategoryValue(session, value, mode, movement?.isMoneyBack) : '',
    pence: pence === null ? null : Math.abs(pence),
    date: paidDay === null ? '' : formatDay(paidDay),
    region: rows.getText('region', row),
    card: rows.getText('card', row),
    mode,
    description: rows.getText('description', row),
  };
  return {
    ...mapped,
    ...edits,
    // Another ledger has other categories.
    category: edits?.category === undefined || mode === 'creditRepayment' ? mapped.category : getValidCategory(edits.category, mode),
    index: position + 1,
    rowIndex: row,
    amountText: rows.getAmountText(row),
    value,
    accountCard,
    isDoubtfulBill: movement?.isDoubtful === true && mode === 'creditRepayment',
  };
}

/** Why a row can't go to the ledger; empty when it can. */
export function findUploadProblem({ merchant, pence, amountText, date, mode, card, region, category }: ReviewTransaction): string {
  if (!merchant.trim()) return 'Set a merchant before uploading.';
  if (pence === null && amountText) return `Fix the amount before uploading. Enter what "${amountText}" is in ${UserState.CURRENCY}.`;
  if (!pence) return `Fix the amount before uploading.${pence === 0 ? describeWayOut(amountText) : ''}`;
  if (parseDay(date) === null) return 'Fix the date before uploading.';
  if (mode === 'creditRepayment') return UserState.CARDS.CREDIT.includes(card) ? '' : 'Set a credit card before uploading.';
  if (!region) return 'Set a region before uploading.';
  if (!category) return 'Choose a category before uploading.';
  if (mode !== 'spending' || UserState.CARDS.ALL.includes(card)) return '';
  // The file's own word for it, or one that was deleted on another device since.
  return card ? `${card} is none of your cards. Choose another one.` : 'Set a card type before uploading.';
}

/** A restaurant may be called like a card, and not everything that reaches a card pays its bill. */
export function getBillNote(transactions: readonly ReviewTransaction[]): string {
  const bills = transactions.filter(({ isDoubtfulBill }) => isDoubtfulBill);
  const unnamed = bills.find(({ card }) => !card);
  if (unnamed) return `Transaction ${unnamed.index} (${unnamed.merchant}) pays the bill of a credit card. Edit it and choose which one.`;
  const [first, ...others] = bills;
  if (!first) return '';
  const which = others.length
    ? `${others.length + 1} transactions, the first from ${first.merchant}, are`
    : `Transaction ${first.index} (${first.merchant}) is`;
  return `${which} taken for a payment of your card ${first.card}. If ${others.length ? 'one' : 'it'} is a purchase or money back, edit it.`;
}
