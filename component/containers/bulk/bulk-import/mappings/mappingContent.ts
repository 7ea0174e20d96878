import type { MappingContent } from '#domain/savedMapping';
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
function describeLeftOut(session: ImportSession): MappingContent['leftOut'] {
  const found = session.headers.map((header) => ({
    column: header.label,
    values: [...getLeftOutValues(session, header), ...getAbsentValues(session, header)],
  }));
  const isHere = (column: string) => session.headers.some(({ label }) => normaliseCsvValueKey(label) === normaliseCsvValueKey(column));
  const elsewhere = session.absentValues.filter(({ column }) => !isHere(column));
  return [...found, ...elsewhere].filter(({ values }) => values.length > 0);
}

/** By what values are left out: a bank that writes the day beside a merchant has another text for it next month. */
export function namerOf(session: ImportSession, header: CsvHeader): (value: CsvValue) => string {
  return header === getMerchantHeader(session) ? getMerchantValueOriginalName : ({ label }) => label;
}

function getLeftOutValues(session: ImportSession, header: CsvHeader): string[] {
  const deleted = getDeletedValueIndexes(session, header);
  if (!deleted.size) return [];
  const nameOf = namerOf(session, header);
  const kept = new Set(header.values.flatMap((value, index) => (deleted.has(index) ? [] : nameOf(value))));
  const leftOut = header.values.filter((_value, index) => deleted.has(index));
  return getUniqueTexts(leftOut.map((value) => (kept.has(nameOf(value)) ? value.label : nameOf(value))));
}

function getAbsentValues(session: ImportSession, { label }: CsvHeader): string[] {
  const key = normaliseCsvValueKey(label);
  return session.absentValues.filter(({ column }) => normaliseCsvValueKey(column) === key).flatMap(({ values }) => values);
}
