import { Platform } from '../constants';
import { drawingTurn } from '../motion/drawingTurns';
import { ListContent, type ContentOptions } from './listContent';
import { movedSince, placesInView } from './readingPlace';
import { RowHeights } from './rowHeights';
import { buildRows, byIndex, byText, joinRows, toSource, type RowSource, type ShownRow, type VirtualRows } from './virtualRows';

export type { RowSource, VirtualRows } from './virtualRows';

interface VirtualListOptions extends ContentOptions {
  /** Rows enter and leave the page in blocks of this many; an even number keeps striped rows striped. */
  rows_in_block: number;
  /** The fewest blocks in the page. */
  blocks_in_cluster: number;
  /** Element type of the rows; that of the first row when not given. */
  tag?: string;
  callbacks: {
    /** Just before rows in the page are added, replaced or removed; those that stay keep their elements. */
    clusterWillChange?: () => void;
    clusterChanged?: () => void;
    /** In percent. */
    scrollingProgress?: (progress: number) => void;
  };
}

interface VirtualListSetup extends Partial<VirtualListOptions> {
  rows: VirtualRows;
  scrollId: string | HTMLElement;
  contentId: string | HTMLElement;
}

const defaults: VirtualListOptions = {
  rows_in_block: 8,
  blocks_in_cluster: 4,
  show_no_data_row: true,
  no_data_class: 'vantry-no-data',
  no_data_text: 'No data',
  keep_parity: true,
  callbacks: {},
};

/** Instead of a whole block, while somebody waits for the rows in view; even, as blocks are. */
const rowsInHaste = 2;
/** New rows may be lower than those that were there, and a second look costs a second layout. */
const spareHeight = 1.25;
/** Fewer rows at a time take more looks until the view is full. */
const [mostLooks, mostLooksInHaste] = [3, 10];
/** How long a jump through the list must have rested before the rows around the view are written as well. */
const restMs = 80;

function findElement(place: string | HTMLElement, role: string): HTMLElement {
  const found = typeof place === 'string' ? document.getElementById(place) : place;
  if (!found) throw new Error(`Error! Could not find ${role} element`);
  return found;
}

/**
 * A scrolling list of any length. Only the rows in and around the view stand in
 * the page, between spacers as high as the rows above and below; scrolling adds
 * and removes a few rows at a time and leaves the others alone.
 */
export class VirtualList {
  readonly options: VirtualListOptions;
  readonly #scroller: HTMLElement;
  readonly #content: HTMLElement;
  readonly #inPage: ListContent;
  readonly #heights = new RowHeights();
  readonly #resizes = new ResizeObserver(() => this.refresh());
  #rows: RowSource;
  /** What the list makes room for: more than its rows while only the first of them are known. */
  #count: number;
  #viewHeight = 0;
  #shown: ShownRow[] = [];
  /** Rows in the page whose height is yet to be read: each look at the layout costs. */
  #unmeasured: readonly ShownRow[] = [];
  #range: readonly [start: number, end: number] = [0, 0];
  /** Nothing of this list stands in the page yet. */
  #isBlank = true;
  /** The rows in the page come from an earlier list: only their texts tell which can stay. */
  #isOutdated = true;
  /** Only the rows in view are in the page; those around them follow. */
  #isBrief = false;
  #pointerTimer = 0;
  #restTimer = 0;
  /** Where the list ended when the scrolling began: rows that are measured on the way move its end. */
  #end = 0;

  constructor({ rows, scrollId, contentId, ...options }: VirtualListSetup) {
    const given = Object.entries(options).filter(([, value]) => value !== undefined && value !== null);
    this.options = { ...defaults, ...Object.fromEntries(given) };
    this.#scroller = findElement(scrollId, 'scroll');
    this.#content = findElement(contentId, 'content');
    this.#inPage = new ListContent(this.#content, this.options, () => this.options.tag ?? this.#shown[0]?.el.localName ?? 'div');
    if (!this.#content.hasAttribute('tabindex')) this.#content.tabIndex = 0;
    this.#content.replaceChildren();
    this.#rows = toSource(rows);
    this.#count = this.#rows.length;
    this.#heights.resize(this.#count);
    this.#render();
    this.#scroller.addEventListener('scroll', this.#onScroll, { passive: true });
    this.#scroller.addEventListener('scrollend', this.#onScrollEnd);
    this.#resizes.observe(this.#scroller);
  }

  get isInPage(): boolean {
    return this.#content.isConnected;
  }

  /** Takes a new list of rows and keeps the reader's place; `reset` writes even unchanged rows anew. */
  update(rows: VirtualRows | null | undefined, reset = false): void {
    this.#replaceRows(toSource(rows), 0, reset);
  }

  /**
   * Shows another list from its top. Somebody waits for the rows in view: those around them come a few frames later.
   * If these are only the first of the list, the scroll bar stays as it is until `update` brings them all.
   */
  begin(rows: VirtualRows, { moreFollow = false } = {}): void {
    const source = toSource(rows);
    this.#isBrief = true;
    // Rows that stay are finished with the others, before anybody measures them.
    this.#isBlank = true;
    this.#takeOver(source, Math.max(source.length, moreFollow ? this.#count : 0));
    // The browser works out the whole page whenever it is asked for a place in it: the new rows stand there by then.
    const [start, end] = this.#slice(true, { scrollTop: 0, clientHeight: this.#viewHeight * spareHeight });
    this.#show(start, end);
    this.#placeSpacers(start, end);
    this.#scroller.scrollTop = 0;
    this.#measure();
    if (this.#heights.offsetOf(end) < this.#scroller.clientHeight) this.#render(true);
    void drawingTurn().then(() => this.#fillUp());
  }

  /** After rows changed their height. */
  refresh(): void {
    this.#viewHeight = this.#scroller.clientHeight;
    this.#unmeasured = this.#shown;
    this.#measure();
    this.#render(this.#isBrief);
  }

  clear(): void {
    this.update(null);
  }

  append(rows: VirtualRows): void {
    this.#replaceRows(joinRows(this.#rows, toSource(rows)), 0);
  }

  prepend(rows: VirtualRows): void {
    const added = toSource(rows);
    this.#replaceRows(joinRows(added, this.#rows), added.length);
  }

  /** Leaves every row in the page, or with `clean` none. */
  destroy(clean = false): void {
    this.#scroller.removeEventListener('scroll', this.#onScroll);
    this.#scroller.removeEventListener('scrollend', this.#onScrollEnd);
    this.#resizes.disconnect();
    this.#isBrief = false;
    window.clearTimeout(this.#pointerTimer);
    window.clearTimeout(this.#restTimer);
    this.#content.style.pointerEvents = '';
    const count = clean ? 0 : this.#rows.length;
    const texts = Array.from({ length: count }, (_, index) => String(this.#rows.markup(index)));
    this.#content.replaceChildren(...(count ? buildRows(texts.filter(Boolean)) : this.#inPage.noDataRow()));
    this.#forget();
  }

  getRowsAmount(): number {
    return this.#rows.length;
  }

  /** Where the rows that stand in the page begin. */
  getFirstShownIndex(): number {
    return this.#range[0];
  }

  /** What a row in the page was written from. */
  getShownMarkup(row: HTMLElement): string | undefined {
    return this.#shown.find(({ el }) => el === row)?.text;
  }

  getScrollProgress(): number {
    return (this.#scroller.scrollTop / this.#heights.total) * 100 || 0;
  }

  /** Where each row starts, in pixels from the first; at the end the height of the whole list. */
  getRowOffsets(): number[] {
    return Array.from({ length: this.#rows.length + 1 }, (_, index) => this.#heights.offsetOf(index));
  }

  readonly #onScroll = (): void => {
    this.#end ||= this.#scroller.scrollHeight - this.#scroller.clientHeight;
    if (Platform.OS === 'macOS') this.#ignorePointer();
    window.clearTimeout(this.#restTimer);
    const isJump = this.#isOutOfSight();
    this.#render(isJump);
    if (isJump) this.#restTimer = window.setTimeout(() => this.#render(), restMs);
    this.options.callbacks.scrollingProgress?.(this.getScrollProgress());
  };

  /** Whoever went to the end arrives there: some rows are measured only now. */
  readonly #onScrollEnd = (): void => {
    const scroller = this.#scroller;
    const end = Math.min(this.#end, scroller.scrollHeight - scroller.clientHeight);
    // New rows may move it and have it back in its place before anybody hears of a scroll.
    const isAtEnd = this.#end > 0 && scroller.scrollTop > 0 && scroller.scrollTop >= end - 1;
    this.#end = 0;
    for (let look = 0; isAtEnd && look < mostLooks; look++) {
      this.#render();
      scroller.scrollTop = scroller.scrollHeight;
    }
  };

  /** Hovered rows would light up one after another under a resting pointer. */
  #ignorePointer(): void {
    this.#content.style.pointerEvents = 'none';
    window.clearTimeout(this.#pointerTimer);
    this.#pointerTimer = window.setTimeout(() => (this.#content.style.pointerEvents = ''), 50);
  }

  #replaceRows(rows: RowSource, addedInFront: number, reset = false): void {
    const view = { scroller: this.#scroller, content: this.#content };
    const places = placesInView(this.#shown, view);
    this.#takeOver(rows, rows.length, addedInFront);
    if (reset) this.#forget();
    this.#render(this.#isBrief);
    const moved = places.length ? movedSince(places, this.#shown, addedInFront, view) : 0;
    if (!moved) return;
    this.#scroller.scrollTop += moved;
    this.#render();
  }

  #takeOver(rows: RowSource, count: number, addedInFront = 0): void {
    this.#rows = rows;
    this.#count = count;
    this.#heights.resize(count, addedInFront);
    this.#isOutdated = true;
  }

  #fillUp(): void {
    if (!this.#isBrief) return;
    this.#isBrief = false;
    this.#render();
  }

  #forget(): void {
    this.#shown = [];
    this.#isBlank = true;
  }

  /** Whether none of the rows in the page is in view any more. */
  #isOutOfSight(): boolean {
    const { scrollTop, clientHeight } = this.#scroller;
    const [start, end] = this.#range;
    return this.#heights.offsetOf(end) <= scrollTop || this.#heights.offsetOf(start) >= scrollTop + clientHeight;
  }

  /**
   * The rows that belong into the page: the blocks in view, and what a quick turn of the wheel would reach. A reader
   * who flies through the list gets the first alone: more would not be ready within the frame.
   */
  #slice(isJump: boolean, view: Pick<HTMLElement, 'scrollTop' | 'clientHeight'> = this.#scroller): [start: number, end: number] {
    const { rows_in_block, blocks_in_cluster } = this.options;
    const size = this.#isBrief ? rowsInHaste : rows_in_block;
    const blocks = Math.ceil(this.#count / size);
    const { scrollTop, clientHeight } = view;
    const blockAt = (distance: number) => Math.floor(this.#heights.rowAt(distance) / size);
    const fewest = isJump ? 1 : blocks_in_cluster;
    const margin = isJump ? 0 : clientHeight * 0.75;
    const isMeasured = this.#heights.isMeasured;
    const first = isMeasured ? Math.max(0, Math.min(blockAt(scrollTop - margin), blocks - fewest)) : 0;
    const last = isMeasured ? blockAt(scrollTop + clientHeight + margin) : 0;
    const end = Math.min(blocks, Math.max(last + 1, first + fewest));
    return [first * size, Math.min(end * size, this.#count)];
  }

  /** Measuring new rows can move the view on to others, hence the further looks. */
  #render(isJump = false): void {
    for (let look = 0; look < (this.#isBrief ? mostLooksInHaste : mostLooks); look++) {
      const [start, end] = this.#slice(isJump);
      const hasChanged = this.#show(start, end);
      this.#placeSpacers(start, end);
      if (!hasChanged || !this.#measure()) return;
      this.#placeSpacers(start, end);
    }
  }

  #placeSpacers(start: number, end: number): void {
    const above = this.#heights.offsetOf(start);
    this.#inPage.placeSpacers(above, this.#heights.total - this.#heights.offsetOf(end), start);
  }

  /** True when the rows in the page changed. */
  #show(start: number, end: number): boolean {
    if (!this.#isOutdated && this.#range[0] === start && this.#range[1] === end) return false;
    const isNewList = this.#isOutdated;
    const reuse = isNewList ? byText(this.#shown) : byIndex(this.#shown);
    this.#isOutdated = false;
    this.#range = [start, end];

    const next: Partial<ShownRow>[] = [];
    for (let index = start; index < Math.min(end, this.#rows.length); index++) {
      const { text, el } = reuse(index, () => String(this.#rows.markup(index) ?? ''));
      if (text) next.push({ index, text, el });
    }
    const missing = next.filter((row) => !row.el);
    buildRows(missing.map((row) => row.text!)).forEach((el, position) => (missing[position].el = el));
    const rows = next as ShownRow[];
    this.#unmeasured = isNewList ? rows : (missing as ShownRow[]);
    const isSame = rows.length === this.#shown.length && rows.every(({ el }, position) => el === this.#shown[position].el);
    this.#shown = rows;
    if (isSame && !this.#isBlank) return false;

    this.#isBlank = false;
    this.options.callbacks.clusterWillChange?.();
    this.#inPage.write(rows.length ? rows.map((row) => row.el) : this.#inPage.noDataRow());
    this.options.callbacks.clusterChanged?.();
    return true;
  }

  /** True when a row is higher or lower than it was taken to be. Positions count margins and gaps in. */
  #measure(): boolean {
    if (!this.#scroller.clientHeight || !this.#shown.length) return false;
    const heights = new Map(this.#unmeasured.map((row) => [row.index, this.#endOf(row) - row.el.offsetTop]));
    this.#unmeasured = [];
    return this.#heights.record(heights);
  }

  /** Where the next row begins. */
  #endOf({ el }: ShownRow): number {
    const next = el.nextElementSibling as HTMLElement | null;
    return next ? next.offsetTop : el.offsetTop + el.offsetHeight + parseFloat(getComputedStyle(el).marginBottom);
  }
}
