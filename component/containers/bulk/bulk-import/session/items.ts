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

export function getVisibleCsvValues(session: ImportSession, header: CsvHeader): CsvValue[] {
  return header.values.filter(({ id }) => !isDeleted(session, 'csvValue', id));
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
