import { groupBy } from '#domain/groupBy';
import { tidyMerchantText } from '#domain/merchantText';
import type { SavedMapping } from '#domain/savedMapping';
import { normaliseCsvValueKey, quoteValues } from '../reading/valueKey';
import { getTargetLabel } from '../session/attributes';
import { getConnectionTargets } from '../session/connections';
import type { CsvHeader, CsvValue, ImportSession } from '../session/importSession';
import { recordChange } from '../session/history';
import { getDeletedKey } from '../session/items';
import { getInitialLabelValue, isLabelComplete, setLabelBlockValues } from '../session/labels';
import { getMerchantValueOriginalName } from '../session/merchantChoices';
import { getMappingSignature } from './mappingContent';

const columnDistance = 50;

/**
 * Maps a file that was just read as an earlier one was. Columns are found by their names alone: a line on a wrong one
 * could turn balances into payments. Answers what the person has to know.
 */
export function applyMapping(session: ImportSession, saved: SavedMapping): { missing: string[]; leftOut: string[] } {
  const columns = matchColumns(session.headers, saved.headers);
  placeColumns(session.headers, saved, columns);
  session.labelBlocks = saved.labelBlocks.map((block) => structuredClone(block));
  session.conditionBlocks = saved.conditionBlocks.map((block) => structuredClone(block));
  session.labelBlockIndex = getNextIndex(saved.labelBlocks);
  session.conditionBlockIndex = getNextIndex(saved.conditionBlocks);
  session.connections = new Map();
  const lost = new Map<string, string[]>();
  for (const { source, target } of saved.connections) {
    const header = saved.headers.find(({ id }) => id === source);
    const id = header ? columns.get(source)?.id : source;
    if (id === undefined) lost.set(header!.label, [...(lost.get(header!.label) ?? []), getTargetLabel(target) ?? 'IF Block']);
    else session.connections.set(id, [...getConnectionTargets(session, id), target]);
  }
  renewDescription(session, saved.csvFileName);
  const missing = [...lost].map(([label, targets]) => `The column "${label}" is missing: connect ${targets.join(' and ')} anew.`);
  const leftOut = leaveOut(session, saved, missing);
  session.savedMapping = saved;
  session.savedMappingSignature = getMappingSignature(session);
  return { missing: [...missing, ...findOutdatedLabels(session)], leftOut };
}

/** By the id that each column had when the mapping was saved. */
function matchColumns(headers: readonly CsvHeader[], saved: SavedMapping['headers']): Map<string, CsvHeader> {
  const free = [...headers];
  const columns = new Map<string, CsvHeader>();
  for (const { id, label } of saved) {
    const index = free.findIndex((header) => normaliseCsvValueKey(header.label) === normaliseCsvValueKey(label));
    if (index >= 0) columns.set(id, ...(free.splice(index, 1) as [CsvHeader]));
  }
  return columns;
}

/** Each where it was drawn, and new ones below all others. */
function placeColumns(headers: readonly CsvHeader[], saved: SavedMapping, columns: ReadonlyMap<string, CsvHeader>): void {
  for (const { id, position } of saved.headers) {
    const header = columns.get(id);
    if (header) header.position = { ...position };
  }
  let lowest = Math.max(-columnDistance, ...headers.map(({ position }) => position?.y ?? -columnDistance));
  for (const header of headers) header.position ??= { x: 0, y: (lowest += columnDistance) };
}

function getNextIndex(blocks: readonly { id: string }[]): number {
  return 1 + Math.max(-1, ...blocks.map(({ id }) => Number.parseInt(id.split('_')[1], 10)).filter(Number.isFinite));
}

/** The description that names the file names the new one. */
function renewDescription(session: ImportSession, oldFileName: string): void {
  const old = getInitialLabelValue({ ...session, csvFileName: oldFileName }, 'description');
  for (const block of session.labelBlocks)
    if (block.value && block.value === old) setLabelBlockValues(block, [getInitialLabelValue(session, 'description')]);
}

/** Takes the same values out again, which can be undone, and keeps in mind those that this file doesn't have. */
function leaveOut(session: ImportSession, { leftOut }: SavedMapping, missing: string[]): string[] {
  const found: string[] = [];
  const texts = { undone: 'Values that were left out are back.', redone: 'Values left out again.' };
  recordChange(session, texts, () => {
    for (const { values, ...which } of leftOut) {
      const { column, areNames } = which;
      const header = session.headers.find(({ label }) => normaliseCsvValueKey(label) === normaliseCsvValueKey(column));
      if (!header) {
        const lost = `The column "${column}" is missing: rows with ${quoteValues(values)} are no longer left out.`;
        missing.push(lost);
        session.doubt = `${session.doubt} ${lost}`.trim();
      }
      const find = valuesByText(header?.values ?? [], areNames);
      const [present, absent] = [values.filter((text) => find(text).length), values.filter((text) => !find(text).length)];
      const again = new Set(present.flatMap(find));
      for (const { id } of again) session.deletedItems.add(getDeletedKey('csvValue', id));
      if (absent.length) session.absentValues.push({ ...which, values: absent });
      const rows = header?.valueIndexes.filter((index) => again.has(header.values[index])).length;
      if (rows) found.push(`${rows === 1 ? '1 row' : `${rows} rows`} with ${quoteValues(present)} in ${column} left out again.`);
    }
  });
  return found;
}

/** A merchant's name may stand for several values. */
function valuesByText(values: readonly CsvValue[], areNames = false): (text: string) => readonly CsvValue[] {
  const byText = groupBy(values, (value) => (areNames ? normaliseCsvValueKey(getMerchantValueOriginalName(value)) : value.key));
  const find = (text: string) => byText.get(normaliseCsvValueKey(text));
  // An earlier version may have saved a name with more of its text.
  return (text) => find(text) ?? (areNames ? find(tidyMerchantText(text)) : undefined) ?? [];
}

/** Cards may have gone from the settings since. */
function findOutdatedLabels(session: ImportSession): string[] {
  return session.labelBlocks
    .filter((block) => block.value && getConnectionTargets(session, block.id).length > 0 && !isLabelComplete(session, block))
    .map(({ value }) => `"${value}" is no longer in your settings: choose another one.`);
}
