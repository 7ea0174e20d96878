import type { BlockCondition, ConditionBlock, CsvHeader, CsvValue, ImportSession, LabelBlock } from './importSession';

export type ItemType = 'header' | 'csvValue' | 'conditionBlock' | 'condition' | 'labelBlock' | 'previewRow';

export function getDeletedKey(type: ItemType, id: string | number): string {
  return `${type}:${id}`;
}

export function isDeleted(session: ImportSession, type: ItemType, id: string | number): boolean {
  return session.deletedItems.has(getDeletedKey(type, id));
}

export function getHeaderById(session: ImportSession, id: string): CsvHeader | undefined {
  return session.headers.find((header) => header.id === id);
}

export function getVisibleHeaders(session: ImportSession): CsvHeader[] {
  return session.headers.filter(({ id }) => !isDeleted(session, 'header', id));
}

/** Columns hold tens of thousands of values, so the id tells where to look. */
export function getCsvValueById(session: ImportSession, id: string): CsvValue | undefined {
  const [headerId, index] = id.split('::value::');
  return getHeaderById(session, headerId)?.values[Number(index)];
}

/** By their place in `values`; few are ever deleted, and columns may have a hundred thousand. */
export function getDeletedValueIndexes(session: ImportSession, header: CsvHeader): Set<number> {
  const start = getDeletedKey('csvValue', `${header.id}::value::`);
  return new Set([...session.deletedItems].filter((key) => key.startsWith(start)).map((key) => Number(key.slice(start.length))));
}

export function getVisibleCsvValues(session: ImportSession, header: CsvHeader): readonly CsvValue[] {
  const deleted = getDeletedValueIndexes(session, header);
  return deleted.size ? header.values.filter((_value, index) => !deleted.has(index)) : header.values;
}

export function getConditionEntryId(block: ConditionBlock): string {
  return `${block.id}::entry`;
}

export function getConditionBlock(session: ImportSession, id: string): ConditionBlock | undefined {
  return session.conditionBlocks.find((block) => block.id === id);
}

export function getLabelBlock(session: ImportSession, id: string): LabelBlock | undefined {
  return session.labelBlocks.find((block) => block.id === id);
}

export function getMiddleBlock(session: ImportSession, id: string): ConditionBlock | LabelBlock | undefined {
  return getConditionBlock(session, id) ?? getLabelBlock(session, id);
}

export function getVisibleConditionBlocks(session: ImportSession): ConditionBlock[] {
  return session.conditionBlocks.filter(({ id }) => !isDeleted(session, 'conditionBlock', id));
}

export function getVisibleLabelBlocks(session: ImportSession): LabelBlock[] {
  return session.labelBlocks.filter(({ id }) => !isDeleted(session, 'labelBlock', id));
}

export function getVisibleConditions(session: ImportSession, block: ConditionBlock): BlockCondition[] {
  return block.conditions.filter(({ id }) => !isDeleted(session, 'condition', id));
}

export function getConditionBlockByConditionId(session: ImportSession, id: string): ConditionBlock | undefined {
  return session.conditionBlocks.find(({ conditions }) => conditions.some((condition) => condition.id === id));
}

export function getCondition(session: ImportSession, id: string): BlockCondition | undefined {
  return getConditionBlockByConditionId(session, id)?.conditions.find((condition) => condition.id === id);
}
