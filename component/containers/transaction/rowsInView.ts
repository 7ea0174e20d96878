const openGroup = '.transactionGroupRow[open]';
const groupParts = ':scope > .transactionGroupSummary, :scope > .transactionGroupRows > .transactionGroupRowsInner > .rowContainer';

/** From top to bottom; of an open group, its parts. */
export function rowsInView(rows: Iterable<HTMLElement>, viewport: HTMLElement): HTMLElement[] {
  const top = viewport.getBoundingClientRect().top + viewport.clientTop;
  const bounds = { top, bottom: top + viewport.clientHeight };
  return rowsWithin(rows, bounds).flatMap((row) =>
    row.matches(openGroup) ? rowsWithin(row.querySelectorAll<HTMLElement>(groupParts), bounds) : [row],
  );
}

function rowsWithin(rows: Iterable<HTMLElement>, { top, bottom }: { top: number; bottom: number }): HTMLElement[] {
  const within: HTMLElement[] = [];
  for (const row of rows) {
    const box = row.getBoundingClientRect();
    if (box.width === 0 || box.height === 0 || box.bottom <= top) continue;
    if (box.top >= bottom) break;
    within.push(row);
  }
  return within;
}
