import { formatMoney } from '#core/amounts';
import { UserState } from '#core/state/userState';
import { currencies, isRegion } from '#domain/currencies';
import { dateText, formatDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import { isOwnCurrency } from '../reading/amounts';
import { findDoubtfulDay } from '../reading/days';
import { quoteValues } from '../reading/valueKey';
import { findForeignCurrency } from '../session/amountCurrency';
import { cellsOf, getAmountReadings } from '../session/columnReadings';
import {
  assumesPurchases,
  describeUnaskedValue,
  getConditionBlockConditionConfig,
  getConditionBlockHeader,
  getSignedAmount,
} from '../session/conditions';
import type { ImportSession } from '../session/importSession';
import { getVisibleConditionBlocks, getVisibleConditions } from '../session/items';
import { getImportRegions } from '../session/labels';
import type { MappedRows } from './mappedRows';
import { findMarkedRows } from './markedRows';
import { findMixedSigns, findTurnedSigns } from './mixedSigns';
import { findFees, findOtherAmounts } from './otherAmounts';
import type { UnaskedRow } from './sortedRows';

/** What somebody has to know of the file before its payments can be right, until it is put right. */
export function getFileNotes(session: ImportSession, rows: MappedRows): string[] {
  const first = [session.doubt, findOtherAmounts(session, rows), findCurrencyDoubt(session, rows), findDayProblem(session, rows)];
  const notes = [
    ...first,
    ...findMarkedRows(session, rows),
    findFees(session, rows),
    findAssumedPurchases(session),
    findUnaskedRows(session, rows),
    findMixedSigns(session, rows),
    findTurnedSigns(rows),
  ].filter(Boolean);
  // The review has no columns to look at.
  return session.step === 'headers' ? notes : notes.map((note) => note.replace('under View', 'on the first page, under View'));
}

/** Another country's bank has amounts of its own, and few of its files name their currency. */
function findCurrencyDoubt(session: ImportSession, rows: MappedRows): string {
  const header = rows.getColumn('amount');
  const [region] = getImportRegions(session);
  if (!header || !isRegion(region) || isOwnCurrency(currencies[region].CODE, UserState.REGION)) return '';
  if (findForeignCurrency(session, header) || cellsOf(header).some((cell) => /\p{Sc}|[a-z]{3}/iu.test(cell))) return '';
  const { SYMBOL, CODE } = currencies[region];
  return `Amounts are taken for ${UserState.CURRENCY}. If the bank writes them in ${SYMBOL}, call their column "Amount (${CODE})" in the file and open it again.`;
}

function findDayProblem(session: ImportSession, rows: MappedRows): string {
  const header = rows.getColumn('date');
  if (!header) return '';
  const unreadable = findUnreadableDays(rows);
  if (unreadable) return unreadable;
  const missing = rows.visible.filter((row) => rows.getDay(row) === null);
  if (missing.length) {
    const texts = quoteValues([...new Set(missing.map((row) => rows.getText('date', row) || 'Blank'))]);
    return `${missing.length === 1 ? '1 row has' : `${missing.length} rows have`} no date that can be read: delete ${texts} under View of "${header.label}".`;
  }
  const doubtful = findDoubtfulDay(cellsOf(header), getImportRegions(session)[0]);
  if (!doubtful) return '';
  const { cell, day, other } = doubtful;
  return `"${cell}" is read as ${dateText(day)}. If it is ${dateText(other)}, choose the bank’s country under Region.`;
}

/** A whole column that can't be read is put right in the file, not row by row. */
export function findUnreadableDays(rows: MappedRows): string {
  const header = rows.getColumn('date');
  if (!header || !rows.visible.length || rows.visible.some((row) => rows.getDay(row) !== null)) return '';
  const texts = quoteValues([...new Set(rows.visible.map((row) => rows.getText('date', row) || 'Blank'))]);
  return `No dates can be read in "${header.label}": ${texts}. Write them as ${formatDay(20261231)} in the file and open it again.`;
}

/** Either nothing came back onto the card, or nothing was bought: the amounts look alike. */
function findAssumedPurchases(session: ImportSession): string {
  const isAssumed = getVisibleConditionBlocks(session).some((block) => {
    const header = getConditionBlockHeader(session, block);
    return header && getVisibleConditions(session, block).some((condition) => assumesPurchases(session, header, condition));
  });
  return isAssumed ? 'No amount has a sign, so all are taken for purchases. If money came back, edit that payment in the review.' : '';
}

/** Next month's file may have kinds of payments that a saved mapping has never met. */
function findUnaskedRows(session: ImportSession, rows: MappedRows): string {
  const isPayment = ({ row }: UnaskedRow) =>
    rows.getAmount(row).pence !== 0 && !(rows.isConnected('amount') && !rows.getText('amount', row));
  const configs = new Map(rows.unasked.map(({ block }) => [block, getConditionBlockConditionConfig(session, block)]));
  // Whoever names days from one to another means to leave the others out.
  const unasked = rows.unasked.filter((each) => configs.get(each.block)!.kind !== 'date' && isPayment(each));
  const isUnreadable = ({ row, header, block }: UnaskedRow) =>
    configs.get(block)!.kind === 'number' && getSignedAmount(getAmountReadings(header)[header.valueIndexes[row]]) === null;
  const unreadable = unasked.find(isUnreadable);
  if (unreadable) {
    const { header } = unreadable;
    const found = unasked.filter((each) => each.header === header && isUnreadable(each));
    const texts = quoteValues([...new Set(found.map(({ row }) => header.rowValues[row]))]);
    const which = found.length === 1 ? '1 row stays out' : `${found.length} rows stay out`;
    return `${which}, as ${texts} can’t be read as an amount. Write it as 1234.50 in the file and open it again, or delete it under View of "${header.label}".`;
  }
  if (!unasked.length) return '';
  const values = new Set(unasked.map(({ row, header, block }) => describeUnaskedValue(configs.get(block)!, header, row)));
  const pence = unasked.reduce((sum, { row }) => sum + Math.abs(rows.getAmount(row).pence ?? 0), 0);
  const money = pence ? formatMoney(fromPence(pence)) : '';
  const one = `1 row${money && ` of ${money}`} stays out`;
  const many = `${unasked.length} rows stay out${money && `, ${money} in all`}`;
  return `${unasked.length === 1 ? one : many}, as no condition asks for ${quoteValues([...values])}. Add one, or delete the value under View.`;
}
