import { findUnreadableDays } from '../rows/fileNotes';
import type { MappedRows } from '../rows/mappedRows';
import { getTargetKeys, getTargetLabel, transactionAttributes, type TransactionAttribute } from '../session/attributes';
import { getConditionBlockConditionConfig, getConditionBlockHeader } from '../session/conditions';
import { getConnectionPairs, getConnectionSources, isConditionEntryTarget, type ConnectionPair } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { getConditionBlockByConditionId, getLabelBlock } from '../session/items';
import { getLabelBlockConfig } from '../session/labels';
import { getMerchantHeader, isConnectionSourceAvailable } from '../session/mappedSources';

export interface IncompleteSource extends ConnectionPair {
  message: string;
}

/** The first IF condition or label with a line, but without what it should say. */
export function findIncompleteSource(session: ImportSession): IncompleteSource | null {
  const pair = getConnectionPairs(session).find(
    ({ source, target }) => !isConditionEntryTarget(target) && !isConnectionSourceAvailable(session, source),
  );
  if (!pair) return null;
  const block = getConditionBlockByConditionId(session, pair.source);
  const name = getTargetLabel(pair.target) ?? 'mapping';
  const label = getLabelBlock(session, pair.source);
  if (label && getLabelBlockConfig(session, label).type === 'text')
    return { ...pair, message: `A label can’t say the ${name}: connect a column instead.` };
  if (!block) return { ...pair, message: `Set the connected ${name} label before continuing.` };
  if (!getConditionBlockHeader(session, block))
    return { ...pair, message: `Connect a column to the IF block for ${name} before continuing.` };
  const isDate = getConditionBlockConditionConfig(session, block).kind === 'date';
  return { ...pair, message: `${isDate ? 'Set the IF date condition' : 'Choose the IF condition'} for ${name} before continuing.` };
}

/** Attributes that every payment needs and that nothing leads to. */
export function findMissingTargets(session: ImportSession): TransactionAttribute[] {
  return transactionAttributes.filter((attribute) => {
    if (attribute.optional) return false;
    if (attribute.key === 'merchant') return getMerchantHeader(session) === null;
    const sources = getTargetKeys(attribute).flatMap((target) => getConnectionSources(session, target));
    return !sources.some((source) => isConnectionSourceAvailable(session, source));
  });
}

export function getMissingTargetsMessage(missing: readonly TransactionAttribute[]): string {
  if (missing.length === 1 && missing[0].key === 'ledger')
    return 'Draw a line to Income or Spending. If the file has both, an IF block tells them apart, on the amount or on the column that says which way it went.';
  return missing.length === 1
    ? `Complete ${missing[0].label} before continuing.`
    : `Complete ${missing.length} fixed headers before continuing.`;
}

/** Why the rows can't be reviewed yet; empty when they can. */
export function findInvalidRow(rows: MappedRows): string {
  if (rows.visible.length === 0) return 'No transactions to review.';
  const days = findUnreadableDays(rows);
  if (days) return days;
  for (const [index, row] of rows.visible.entries()) {
    const problem = findRowProblem(rows, row);
    if (problem) return `Transaction ${index + 1}: ${problem}`;
  }
  return '';
}

function findRowProblem(rows: MappedRows, row: number): string {
  const mode = rows.getLedgerMode(row);
  const has = (attribute: string) => rows.getText(attribute, row).trim() !== '';
  // What a payment in another currency cost is asked in the review.
  const { pence, foreign } = rows.getAmount(row);
  if (!mode) return 'Choose a ledger for every transaction.';
  if (pence === null && foreign === undefined) return `Fix the amount before reviewing.${wayOut(rows, 'amount', row)}`;
  if (rows.getDay(row) === null) return `Fix the date before reviewing.${wayOut(rows, 'date', row)}`;
  if (!has('merchant')) return 'Set a merchant for every transaction.';
  // Which of several cards a bill pays is asked in the review.
  if (mode === 'creditRepayment') return has('card') || rows.getCardMovement(row) ? '' : 'Set a card type for every credit repayment.';
  if (!has('region')) return 'Set a region for every transaction.';
  if (!has('category')) return 'Choose a category for every transaction.';
  return mode === 'income' || has('card') ? '' : 'Set a card type for every spending transaction.';
}

function wayOut(rows: MappedRows, attribute: string, row: number): string {
  return describeWayOut(rows.getText(attribute, row) || 'Blank');
}

/** A cell that is no payment's: totals, or sums of nothing. */
export function describeWayOut(text: string): string {
  return ` Go back, press View on its column and delete "${text}" to leave it out.`;
}
