import type { CsvHeader, ImportSession, Position } from '../session/importSession';
import { getVisibleHeaders } from '../session/items';
import { middleBlockRightGutter } from '../session/labels';

const headerDistance = 50;
const labelGap = 8;

/** Columns stand one below the other until somebody moves them. */
export function getHeaderBlockPosition(session: ImportSession, header: CsvHeader): Position {
  return header.position ?? { x: 0, y: headerDistance * Math.max(0, getVisibleHeaders(session).indexOf(header)) };
}

interface WantedPlace {
  /** The top edge that would put the label level with its target. */
  y: number;
  height: number;
}

/** Moves labels apart that would lie over each other, as little as it takes. */
export function resolveAutoAlignedLabelPositions(places: readonly WantedPlace[]): number[] {
  const tops = places.map(({ y }) => Math.max(0, y));
  const order = tops.map((_, index) => index).sort((a, b) => tops[a] - tops[b]);
  order.slice(1).forEach((label, above) => {
    const before = order[above];
    tops[label] = Math.max(tops[label], tops[before] + places[before].height + labelGap);
  });
  return tops;
}

/** The labels that still stand beside their targets, at the right edge of the canvas. */
export function alignLabels(session: ImportSession, list: HTMLElement): void {
  const canvas = list.getBoundingClientRect();
  const labels = session.labelBlocks.flatMap((block) => {
    const element = list.querySelector<HTMLElement>(`[data-bulk-import-label-block="${CSS.escape(block.id)}"]`);
    const target = document.querySelector(`[data-bulk-import-target-node="${CSS.escape(block.autoAlignTarget)}"]`);
    if (!element || !target || !block.autoAlignTarget) return [];
    const { top, height: nodeHeight } = target.getBoundingClientRect();
    const height = element.offsetHeight;
    return [{ block, width: element.offsetWidth, height, y: top + nodeHeight / 2 - canvas.top - height / 2 }];
  });
  resolveAutoAlignedLabelPositions(labels).forEach((y, index) => {
    const { block, width } = labels[index];
    block.position = { x: (canvas.width - width) / 2 - middleBlockRightGutter, y };
  });
}
