import { getConditionBlockConditionConfig, getConditionBlockHeader, isConditionComplete } from './conditions';
import { getConnectionPairs, getConnectionSources, isConditionSource, type ConnectionPair } from './connections';
import type { CsvHeader, ImportSession } from './importSession';
import { getCondition, getConditionBlockByConditionId, getHeaderById, getLabelBlock, getVisibleCsvValues, isDeleted } from './items';
import { isDefaultLabelConnection, isLabelComplete } from './labels';

/** Whether the source of a line has something to give to its target. */
export function isConnectionSourceAvailable(session: ImportSession, source: string): boolean {
  if (getHeaderById(session, source)) return !isDeleted(session, 'header', source);
  const label = getLabelBlock(session, source);
  if (label) return !isDeleted(session, 'labelBlock', source) && isLabelComplete(session, label);
  const block = getConditionBlockByConditionId(session, source);
  const condition = getCondition(session, source);
  if (!block || !condition || !getConditionBlockHeader(session, block)) return false;
  if (isDeleted(session, 'conditionBlock', block.id) || isDeleted(session, 'condition', source)) return false;
  return isConditionComplete(getConditionBlockConditionConfig(session, block), condition);
}

/** The column that names the merchants: the one with a line to Merchant, or else the one behind an IF block that has. */
export function getMerchantHeader(session: ImportSession): CsvHeader | null {
  const sources = getConnectionSources(session, 'merchant');
  const direct = sources.map((source) => getHeaderById(session, source));
  const conditional = sources
    .filter((source) => isConditionSource(source) && isConnectionSourceAvailable(session, source))
    .map((source) => getConditionBlockHeader(session, getConditionBlockByConditionId(session, source)!));
  return [...direct, ...conditional].find((header) => header && hasValues(session, header)) ?? null;
}

function hasValues(session: ImportSession, header: CsvHeader): boolean {
  return !isDeleted(session, 'header', header.id) && getVisibleCsvValues(session, header).length > 0;
}

/** The lines that the user drew; the labels' own lines were there from the start. */
export function getUserConnections(session: ImportSession): ConnectionPair[] {
  return getConnectionPairs(session).filter(({ source, target }) => !isDefaultLabelConnection(source, target));
}
