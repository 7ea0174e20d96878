import { UserState } from '#core/state/userState';
import { currencies, isRegion } from '#domain/currencies';
import { getUniqueTexts } from '../reading/valueKey';
import { getTargetLabel } from './attributes';
import { getConnectionSources, getConnectionTargets, setConnection } from './connections';
import type { ImportSession, LabelBlock, Position } from './importSession';
import { getLabelBlock } from './items';

/** How a label offers its value, which depends on where its line ends. */
export interface LabelBlockConfig {
  type: 'select' | 'region-list' | 'textarea' | 'text';
  label: string;
  placeholder: string;
  options: string[];
}

/** Every import starts with them: few files name the card, the region or a description. */
const defaultLabels: Readonly<Record<string, string>> = { label_card: 'card', label_region: 'region', label_description: 'description' };

export function createLabelBlock(id: string, { position = { x: 0, y: 0 }, autoAlignTarget = '' }: Partial<LabelBlock> = {}): LabelBlock {
  return { id, text: 'connect to node', value: '', values: [], collapsed: false, autoAlignTarget, position: { ...position } };
}

/** Puts the labels that every import starts with into a new session. */
export function resetDefaultLabelBlocks(session: ImportSession): void {
  session.labelBlocks = Object.entries(defaultLabels).map(([id, target]) => createLabelBlock(id, { autoAlignTarget: target }));
  session.labelBlockIndex = 0;
  for (const block of session.labelBlocks) {
    const target = defaultLabels[block.id];
    setConnection(session, block.id, target);
    setLabelBlockValues(block, [getInitialLabelValue(session, target)]);
  }
}

export function isDefaultLabelConnection(source: string, target: string): boolean {
  return defaultLabels[source] === target;
}

/** What a label says as soon as its line ends on a target. */
export function getInitialLabelValue(session: ImportSession, target: string): string {
  if (target === 'region') return isRegion(UserState.REGION) ? UserState.REGION : '';
  return target === 'description' ? getDefaultDescription(session.csvFileName) : '';
}

function getDefaultDescription(fileName: string): string {
  const name = fileName.trim();
  return name && `Imported transaction from ${name}${name.toLowerCase().endsWith('.csv') ? '' : '.csv'}`;
}

export function setLabelBlockValues(block: LabelBlock, values: readonly string[]): void {
  block.values = getUniqueTexts(values);
  block.value = block.values[0] ?? '';
}

/** Where the payments were made, as far as one label says it for all. */
export function getImportRegions(session: ImportSession): string[] {
  const [source = ''] = getConnectionSources(session, 'region');
  const regions = getLabelBlock(session, source)?.values ?? [];
  return regions.length ? regions : [UserState.REGION ?? ''];
}

export function getLabelBlockConfig(session: ImportSession, block: LabelBlock): LabelBlockConfig {
  switch (getConnectionTargets(session, block.id)[0]) {
    case 'card':
      return {
        type: 'select',
        label: 'Card type label value',
        placeholder: 'Choose card type',
        options: getUniqueTexts(UserState.CARDS.ALL),
      };
    case 'region':
      return { type: 'region-list', label: 'Region label value', placeholder: 'Choose region', options: Object.keys(currencies) };
    case 'description':
      return { type: 'textarea', label: 'Description label value', placeholder: 'Description is optional.', options: [] };
    default:
      return { type: 'text', label: 'Label value', placeholder: 'connect to node', options: [] };
  }
}

export function getLabelBlockTitle(session: ImportSession, block: LabelBlock): string {
  return getTargetLabel(getConnectionTargets(session, block.id)[0] ?? '') ?? 'Label';
}

/** A label on a ledger names it by its line alone, and a description may be missing. */
export function isLabelComplete(session: ImportSession, block: LabelBlock): boolean {
  const target = getConnectionTargets(session, block.id)[0] ?? '';
  if (target.startsWith('ledger') || target === 'description') return true;
  const { options } = getLabelBlockConfig(session, block);
  return block.values.length > 0 && block.values.every((value) => options.length === 0 || options.includes(value));
}

const blockDistance = 76;
/** Between new blocks and the middle of the canvas, and between labels and its right edge. */
export const middleBlockRightGutter = 24;

/** Below all other IF and label blocks. */
export function getNextMiddleBlockPosition(blocks: readonly { position: Position }[]): Position {
  const lowest = Math.max(...blocks.map(({ position }) => position.y));
  return { x: -middleBlockRightGutter, y: blocks.length ? lowest + blockDistance : 0 };
}
