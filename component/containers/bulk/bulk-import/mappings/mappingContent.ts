import { groupBy } from '#domain/groupBy';
import type { LeftOutValues, MappingContent } from '#domain/savedMapping';
import { getHeaderBlockPosition } from '../canvas/canvasLayout';
import { getUniqueTexts, normaliseCsvValueKey } from '../reading/valueKey';
import { getConnectionPairs, type ConnectionPair } from '../session/connections';
import type { CsvHeader, CsvValue, ImportSession } from '../session/importSession';
import {
  getDeletedValueIndexes,
  getVisibleConditionBlocks,
  getVisibleConditions,
  getVisibleHeaders,
  getVisibleLabelBlocks,
} from '../session/items';
import { getMerchantHeader } from '../session/mappedSources';
import { getMerchantValueOriginalName } from '../session/merchantChoices';

/** What of an import is of use for the next file from the same bank. */
export function describeMapping(session: ImportSession): MappingContent {
  return {
    version: 1,
    csvFileName: session.csvFileName,
    headers: getVisibleHeaders(session).map((header) => ({
      id: header.id,
      label: header.label,
      position: { ...getHeaderBlockPosition(session, header) },
    })),
    connections: getConnectionPairs(session),
    labelBlocks: getVisibleLabelBlocks(session).map(({ id, text, value, values, collapsed, autoAlignTarget, position }) => ({
      id,
      text,
      value,
      values: [...values],
      collapsed,
      autoAlignTarget,
      // The window decides where it stands, and another window is no change.
      position: autoAlignTarget ? { x: 0, y: 0 } : { ...position },
    })),
    conditionBlocks: getVisibleConditionBlocks(session).map((block) => ({
      id: block.id,
      collapsed: block.collapsed,
      position: { ...block.position },
      conditions: getVisibleConditions(session, block).map(({ id, value, from, to }) => ({ id, value, from, to })),
    })),
    leftOut: describeLeftOut(session),
  };
}

export function getMappingSignature(session: ImportSession): string {
  return signMapping(describeMapping(session));
}

/** A line that was taken away and drawn again is no change, unless others say the same thing: then the order counts. */
export function signMapping(mapping: MappingContent): string {
  const meaning = ({ target }: ConnectionPair) => (target.startsWith('ledger') ? 'ledger' : target);
  const connections = mapping.connections.toSorted((one, other) => meaning(one).localeCompare(meaning(other)));
  return JSON.stringify({ ...mapping, connections });
}

/** A month without declined payments must not forget that they aren't any. */
function describeLeftOut(session: ImportSession): LeftOutValues[] {
  const all = [...session.headers.flatMap((header) => getLeftOutValues(session, header)), ...session.absentValues];
  const alike = groupBy(all, ({ column, areNames = false }) => `${areNames} ${normaliseCsvValueKey(column)}`);
  return [...alike.values()].map((same) => ({ ...same[0], values: same.flatMap(({ values }) => values) }));
}

/** Merchants go by their names, and single payments of one by their texts. */
function getLeftOutValues(session: ImportSession, header: CsvHeader): LeftOutValues[] {
  const deleted = getDeletedValueIndexes(session, header);
  if (!deleted.size) return [];
  const [leftOut, kept] = [true, false].map((isOut) => header.values.filter((_value, index) => deleted.has(index) === isOut));
  const column = header.label;
  if (header !== getMerchantHeader(session)) return [{ column, values: leftOut.map(({ label }) => label) }];
  const keptNames = new Set(kept.map(getMerchantValueOriginalName));
  const isSingle = (value: CsvValue) => keptNames.has(getMerchantValueOriginalName(value));
  const names = getUniqueTexts(leftOut.filter((value) => !isSingle(value)).map(getMerchantValueOriginalName));
  const all: LeftOutValues[] = [
    { column, values: leftOut.filter(isSingle).map(({ label }) => label) },
    { column, values: names, areNames: true },
  ];
  return all.filter(({ values }) => values.length > 0);
}
