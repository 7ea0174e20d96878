import type { SavedMapping } from '#domain/savedMapping';
import { resolveAutoAlignedLabelPositions } from '../canvas/canvasLayout';
import { describeCondition } from '../session/conditions';
import { getHeaderMappingAttributes, getTargetLabel } from '../session/attributes';
import { middleBlockRightGutter } from '../session/labels';

export interface PictureBox {
  x: number;
  y: number;
  width: number;
  height: number;
  title: string;
  /** Below the title, each with its node. */
  rows: string[];
  isConnected: boolean;
  isTarget?: true;
}

interface Point {
  x: number;
  y: number;
}

interface PictureLayout {
  boxes: PictureBox[];
  lines: { from: Point; to: Point }[];
  height: number;
}

/** As the workspace is at its usual width, whatever window the mapping was drawn in. */
const canvasWidth = 784;
const attributeLeft = canvasWidth + 72;
export const pictureWidth = attributeLeft + 208;
const barHeight = 36;
const rowHeight = 32;

export function layOutPicture(saved: SavedMapping): PictureLayout {
  const ends = new Set(saved.connections.flatMap(({ source, target }) => [source, target]));
  const sources = new Map<string, Point>();
  const targets = new Map<string, Point[]>();
  const attributes = placeAttributes(ends);
  for (const [key, { x, y, height }] of attributes) targets.set(key, [{ x, y: y + height / 2 }]);

  const headers = saved.headers.map(({ id, label, position }): PictureBox => {
    const box = { x: within(position.x, 0, canvasWidth - 192), y: position.y, width: 192, height: 40 };
    sources.set(id, { x: box.x + box.width, y: box.y + 20 });
    return { ...box, title: label, rows: [], isConnected: ends.has(id) };
  });

  const conditions = saved.conditionBlocks.map((block): PictureBox => {
    const rows = block.collapsed ? [] : block.conditions.map(describeCondition);
    const box = placeMiddle(block.position, 248, rows.length);
    const rowMiddle = (row: number) => box.y + barHeight / 2 + (rows.length ? 34 + row * rowHeight : 0);
    block.conditions.forEach(({ id }, row) => sources.set(id, { x: box.x + box.width, y: rowMiddle(row) }));
    targets.set(`${block.id}::entry`, [{ x: box.x, y: box.y + barHeight / 2 }]);
    return { ...box, title: 'IF Block', rows, isConnected: ends.has(`${block.id}::entry`) };
  });

  const labels = placeLabels(saved, targets).map(({ id, ...box }): PictureBox => {
    sources.set(id, { x: box.x + box.width, y: box.y + barHeight / 2 });
    return { ...box, isConnected: ends.has(id) };
  });

  const lines = saved.connections.flatMap(({ source, target }) => {
    const from = sources.get(source);
    return from ? (targets.get(target) ?? []).map((to) => ({ from, to })) : [];
  });
  const all = [...headers, ...conditions, ...labels, ...attributes.values()];
  const footOf = ({ y, height }: PictureBox) => y + height;
  // Columns that lead nowhere would make the rest of a wide file's picture too small to read.
  const height = Math.max(...all.filter(({ isConnected, isTarget }) => isConnected || isTarget).map(footOf));
  return { boxes: all.filter((box) => footOf(box) <= height), lines, height };
}

function placeAttributes(ends: ReadonlySet<string>): Map<string, PictureBox> {
  const boxes = new Map<string, PictureBox>();
  let y = 0;
  const add = (key: string, title: string, height: number) => {
    boxes.set(key, { x: attributeLeft, y, width: 208, height, title, rows: [], isConnected: ends.has(key), isTarget: true });
    y += height;
  };
  for (const { key, label, children } of getHeaderMappingAttributes()) {
    if (!children) add(key, label, 40);
    for (const child of children ?? []) {
      add(child.key, child.label, 36);
      y += 4;
    }
    y += 28;
  }
  return boxes;
}

function placeLabels({ labelBlocks, connections }: SavedMapping, targets: ReadonlyMap<string, Point[]>) {
  const boxes = labelBlocks.map((block) => {
    const target = connections.find(({ source }) => source === block.id)?.target ?? '';
    const rows = block.collapsed ? [] : [block.values.join(', ') || (target ? '' : block.text)];
    const title = getTargetLabel(target) ?? 'Label';
    return {
      id: block.id,
      title,
      rows,
      wanted: targets.get(block.autoAlignTarget)?.[0].y,
      ...placeMiddle(block.position, 224, rows.length),
    };
  });
  const aligned = boxes.filter(({ wanted }) => wanted !== undefined);
  const tops = resolveAutoAlignedLabelPositions(aligned.map(({ wanted, height }) => ({ y: wanted! - height / 2, height })));
  return boxes.map(({ wanted, ...box }) => {
    if (wanted === undefined) return box;
    const index = aligned.findIndex(({ id }) => id === box.id);
    return { ...box, x: canvasWidth - box.width - middleBlockRightGutter, y: tops[index] };
  });
}

function placeMiddle({ x, y }: Point, width: number, rows: number) {
  const left = within((canvasWidth - width) / 2 + x, 0, canvasWidth - width);
  return { x: left, y, width, height: barHeight + rows * rowHeight };
}

function within(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}
