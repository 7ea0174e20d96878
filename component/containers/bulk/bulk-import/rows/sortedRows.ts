import { getConditionBlockHeader, matchCondition } from '../session/conditions';
import { getConnectionTargets } from '../session/connections';
import type { ConditionBlock, CsvHeader, ImportSession } from '../session/importSession';
import { getDeletedKey, getDeletedValueIndexes, getVisibleConditionBlocks, getVisibleConditions } from '../session/items';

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

/** Which rows would be imported, and which stay out though nobody took them out. */
export function sortRows(session: ImportSession): { visible: number[]; unasked: UnaskedRow[] } {
  const deletions = session.headers
    .map((header) => ({ header, deleted: getDeletedValueIndexes(session, header) }))
    .filter(({ deleted }) => deleted.size > 0);
  const blocks = getVisibleConditionBlocks(session).flatMap((block) => findAskedBlock(session, block) ?? []);
  const deletedRows = new Set(
    [...session.deletedItems].filter((key) => key.startsWith(previewRow)).map((key) => Number(key.slice(previewRow.length))),
  );
  const visible: number[] = [];
  const unasked: UnaskedRow[] = [];
  for (let row = 0; row < session.rowCount; row += 1) {
    if (deletedRows.has(row) || deletions.some(({ header, deleted }) => deleted.has(header.valueIndexes[row]))) continue;
    const closed = blocks.find(({ header, passes }) => !passes[header.valueIndexes[row]]);
    if (closed) unasked.push({ row, header: closed.header, block: closed.block });
    else visible.push(row);
  }
  return { visible, unasked };
}

function findAskedBlock(session: ImportSession, block: ConditionBlock): AskedBlock | null {
  const header = getConditionBlockHeader(session, block);
  if (!header) return null;
  const asked = getVisibleConditions(session, block).filter(({ id }) => getConnectionTargets(session, id).length > 0);
  const answers = asked.map((condition) => matchCondition(session, header, condition)).filter((matches) => matches !== null);
  if (!answers.length) return null;
  return { header, block, passes: header.values.map((_value, index) => answers.some((matches) => matches[index])) };
}
