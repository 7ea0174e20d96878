import { getConditionBlockHeader, matchCondition } from '../session/conditions';
import { getConnectionTargets } from '../session/connections';
import type { ConditionBlock, CsvHeader, ImportSession } from '../session/importSession';
import { getDeletedKey, getDeletedValueIndexes, getVisibleConditionBlocks, getVisibleConditions } from '../session/items';
import { getMerchantHeader } from '../session/mappedSources';

/** A row that no condition of an IF block asks for. */
export interface UnaskedRow {
  row: number;
  header: CsvHeader;
  block: ConditionBlock;
}

const previewRow = getDeletedKey('previewRow', '');

interface AskedBlock extends Omit<UnaskedRow, 'row'> {
  passes: readonly boolean[];
}

interface SortedRows {
  /** Would be imported. */
  visible: number[];
  /** Would be, had nobody taken them out, alone or with their merchant. */
  leftOut: number[];
  /** Stay out though nobody took them out. */
  unasked: UnaskedRow[];
}

export function sortRows(session: ImportSession): SortedRows {
  const deletions = session.headers
    .map((header) => ({ header, deleted: getDeletedValueIndexes(session, header) }))
    .filter(({ deleted }) => deleted.size > 0);
  const merchants = getMerchantHeader(session);
  const blocks = getVisibleConditionBlocks(session).flatMap((block) => findAskedBlock(session, block) ?? []);
  const deletedRows = new Set(
    [...session.deletedItems].filter((key) => key.startsWith(previewRow)).map((key) => Number(key.slice(previewRow.length))),
  );
  const sorted: SortedRows = { visible: [], leftOut: [], unasked: [] };
  for (let row = 0; row < session.rowCount; row += 1) {
    const out = deletions.filter(({ header, deleted }) => deleted.has(header.valueIndexes[row]));
    if (out.some(({ header }) => header !== merchants)) continue;
    const isOut = out.length > 0 || deletedRows.has(row);
    const closed = blocks.find(({ header, passes }) => !passes[header.valueIndexes[row]]);
    if (!closed) sorted[isOut ? 'leftOut' : 'visible'].push(row);
    else if (!isOut) sorted.unasked.push({ row, header: closed.header, block: closed.block });
  }
  return sorted;
}

function findAskedBlock(session: ImportSession, block: ConditionBlock): AskedBlock | null {
  const header = getConditionBlockHeader(session, block);
  if (!header) return null;
  const asked = getVisibleConditions(session, block).filter(({ id }) => getConnectionTargets(session, id).length > 0);
  const answers = asked.map((condition) => matchCondition(session, header, condition)).filter((matches) => matches !== null);
  if (!answers.length) return null;
  return { header, block, passes: header.values.map((_value, index) => answers.some((matches) => matches[index])) };
}
