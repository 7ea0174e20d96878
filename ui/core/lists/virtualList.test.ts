import { afterEach, expect, test, vi } from 'vitest';
import { VirtualList, type VirtualRows } from './virtualList';
import { refreshVirtualList, renderVirtualList, VirtualListRegistry } from './virtualListRegistry';

const lists: VirtualList[] = [];

afterEach(() => {
  lists.splice(0).forEach((list) => list.destroy(true));
  document.body.innerHTML = '';
});

const frame = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
const view = () => document.getElementById('scroll')!;
const rowsInPage = () => [...document.querySelectorAll<HTMLElement>('#content .row')];
const texts = (count: number, label = 'Row') =>
  Array.from({ length: count }, (_, index) => `<div class="row" style="height: 40px">${label} ${index}</div>`);

function show(rows: VirtualRows, options: Partial<ConstructorParameters<typeof VirtualList>[0]> = {}): VirtualList {
  document.body.innerHTML = '<div id="scroll" style="height: 400px; overflow-y: auto"><div id="content"></div></div>';
  const list = new VirtualList({ rows, scrollId: 'scroll', contentId: 'content', ...options });
  lists.push(list);
  return list;
}

async function scrollTo(top: number) {
  view().scrollTop = top;
  await frame();
}

/** What stands at the top of the view, and how far it is scrolled in. */
function firstInView() {
  const { top } = view().getBoundingClientRect();
  const row = rowsInPage().find((el) => el.getBoundingClientRect().bottom > top + 0.5);
  return row && `${row.textContent} at ${Math.round(row.getBoundingClientRect().top - top)}`;
}

test('of many rows only those around the view are written, and the bar stands for all', async () => {
  const markup = vi.fn((index: number) => `<div class="row" style="height: 40px">Row ${index}</div>`);
  const list = show({ length: 50_000, markup });
  expect(view().scrollHeight).toBe(2_000_000);
  await scrollTo(1_000_010);
  expect(firstInView()).toBe('Row 25000 at -10');
  await scrollTo(2_000_000);
  expect(rowsInPage().at(-1)?.textContent).toBe('Row 49999');
  expect(rowsInPage().length).toBeLessThan(100);
  expect(markup.mock.calls.length).toBeLessThan(300);
  expect(list.getScrollProgress()).toBeCloseTo(99.98);
});

test('scrolling leaves the rows alone that stay in the page', async () => {
  show(texts(500));
  await scrollTo(4000);
  const row = rowsInPage().find((el) => el.textContent === 'Row 105')!;
  row.classList.add('open');
  await scrollTo(4500);
  expect(row.isConnected).toBe(true);
  expect(firstInView()).toBe('Row 112 at -20');
});

test('whoever goes to the end arrives there, though the last rows are higher than was thought', async () => {
  show([...texts(500), ...Array.from({ length: 10 }, (_, index) => `<div class="row" style="height: 90px">Last ${index}</div>`)]);
  view().scrollTo({ top: view().scrollHeight, behavior: 'smooth' });
  await vi.waitFor(() => expect(view().scrollTop + view().clientHeight).toBe(500 * 40 + 10 * 90));
});

test('a scrolling that moved nothing leads nowhere', async () => {
  show(texts(50));
  await scrollTo(400);
  await expect.poll(firstInView).toBe('Row 10 at 0');
  for (let time = 0; time < 2; time++) view().dispatchEvent(new Event('scrollend'));
  expect(firstInView()).toBe('Row 10 at 0');
});

test('rows of unequal height never make the view jump', async () => {
  const height = (index: number) => (index % 7 === 0 ? 90 : 40);
  show({ length: 5000, markup: (index) => `<div class="row" style="height: ${height(index)}px">Row ${index}</div>` });
  await scrollTo(100_000);
  for (let step = 0; step < 40; step++) {
    const row = rowsInPage().find((el) => el.getBoundingClientRect().top >= 0)!;
    const before = row.getBoundingClientRect().top;
    await scrollTo(view().scrollTop - 120);
    expect(row.getBoundingClientRect().top - before).toBeCloseTo(120, 0);
  }
});

test.each([
  ['edited', (rows: string[]) => rows.with(210, '<div class="row" style="height: 70px">Edited</div>')],
  ['added above', (rows: string[]) => ['<div class="row" style="height: 40px">New</div>', ...rows]],
  ['removed above', (rows: string[]) => rows.slice(3)],
  [
    'added above and the top one edited',
    (rows: string[]) => [
      '<div class="row" style="height: 40px">New</div>',
      ...rows.with(200, rows[200].replace('class', 'title="x" class')),
    ],
  ],
])('a new list with a row %s keeps the reader at the same row', async (_what, change) => {
  const rows = texts(1000);
  const list = show(rows);
  await scrollTo(8010);
  expect(firstInView()).toBe('Row 200 at -10');
  list.update(change(rows));
  expect(firstInView()).toBe('Row 200 at -10');
  await frame();
  expect(firstInView()).toBe('Row 200 at -10');
});

test('a shorter list shows its end to who was beyond it', async () => {
  const list = show(texts(1000));
  await scrollTo(30_000);
  list.update(texts(100));
  await frame();
  expect(view().scrollTop).toBe(3600);
  expect(firstInView()).toBe('Row 90 at 0');
});

test('the same rows are not written again unless asked to', () => {
  const callbacks = { clusterWillChange: vi.fn(), clusterChanged: vi.fn() };
  const list = show(texts(300), { callbacks });
  const [first] = rowsInPage();
  list.update(texts(300));
  expect(first.isConnected).toBe(true);
  expect(callbacks.clusterChanged).toHaveBeenCalledTimes(1);
  list.update(texts(300), true);
  expect(first.isConnected).toBe(false);
  expect(callbacks.clusterWillChange).toHaveBeenCalledTimes(2);
});

test('another list begins with the rows in view, at its top, and soon has those around them', async () => {
  const list = show(texts(300));
  view().scrollTop = 4000;
  await frame();
  list.begin(texts(200, 'New'));
  expect(view().scrollTop).toBe(0);
  const first = rowsInPage().length;
  expect(firstInView()).toBe('New 0 at 0');
  await expect.poll(() => rowsInPage().length).toBeGreaterThan(first);
});

test('the first rows of a longer list leave the scroll bar as it is until all are there', async () => {
  const list = show(texts(300));
  view().scrollTop = 4000;
  await frame();
  list.begin(texts(60, 'New'), { moreFollow: true });
  const [first] = rowsInPage();
  expect([firstInView(), view().scrollTop, view().scrollHeight]).toEqual(['New 0 at 0', 0, 12_000]);
  await frame();
  list.update(texts(200, 'New'));
  expect([first.isConnected, firstInView(), view().scrollHeight]).toEqual([true, 'New 0 at 0', 8000]);
  await scrollTo(8000);
  expect(rowsInPage().at(-1)?.textContent).toBe('New 199');
  list.begin(texts(200, 'Low').map((row) => row.replace('40px', '10px')));
  expect(rowsInPage().length).toBeGreaterThanOrEqual(40);
  list.begin(texts(2, 'Last'));
  expect([rowsInPage().length, view().scrollHeight]).toEqual([2, view().clientHeight]);
});

test('striped rows stay striped while scrolling', async () => {
  document.head.insertAdjacentHTML('beforeend', '<style id="stripes">.row:nth-child(even) { color: rgb(1, 2, 3) }</style>');
  show(texts(500));
  await scrollTo(9000);
  const odd = rowsInPage()
    .filter((el) => getComputedStyle(el).color === 'rgb(1, 2, 3)')
    .map((el) => Number(el.textContent!.slice(4)) % 2);
  expect(new Set(odd)).toEqual(new Set([1]));
  document.getElementById('stripes')!.remove();
});

test('a list filled while hidden finds its place once it is seen', async () => {
  const list = show(texts(2000));
  view().style.display = 'none';
  list.update(texts(3000, 'New'));
  view().style.display = 'block';
  await frame();
  expect(view().scrollHeight).toBe(120_000);
  await scrollTo(60_000);
  expect(firstInView()).toBe('New 1500 at 0');
});

test('an empty list says so, and rows can be added at either end', async () => {
  const list = show([]);
  expect(document.getElementById('content')!.innerHTML).toBe('<div class="vantry-no-data">No data</div>');
  list.append(texts(400));
  await scrollTo(4000);
  list.prepend(texts(10, 'Earlier'));
  expect(firstInView()).toBe('Row 100 at 0');
  expect(list.getRowsAmount()).toBe(410);
  expect(list.getRowOffsets()[410]).toBe(16_400);
});

test('the registry creates a list once and then brings it up to date', () => {
  document.body.innerHTML = '<div id="scroll"><div id="content"></div></div>';
  expect(() => renderVirtualList('BULK_IMPORT_REVIEW', 'scroll', 'content')).toThrow('No data found for clusterId "BULK_IMPORT_REVIEW"');
  refreshVirtualList('LOANS');
  VirtualListRegistry.ROW.LOANS = texts(2);
  renderVirtualList('LOANS', 'scroll', 'content');
  VirtualListRegistry.ROW.LOANS = texts(3);
  renderVirtualList('LOANS', 'elsewhere', 'elsewhere');
  expect(rowsInPage()).toHaveLength(3);
  VirtualListRegistry.ROW.LOANS = [];
  refreshVirtualList('LOANS');
  expect(document.getElementById('content')!.textContent).toBe('No data');
  lists.push(VirtualListRegistry.ID.LOANS!);
});
