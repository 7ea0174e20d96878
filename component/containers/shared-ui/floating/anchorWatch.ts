import type { Size } from './placement';

/** Whoever moved may be about to move on. */
const REST_AFTER_MS = 250;
const everyPercent = Array.from({ length: 101 }, (_, percent) => percent / 100);

interface AnchorWatchOptions {
  /** The first of them that takes up room counts. */
  anchors: readonly HTMLElement[];
  onMove(anchor: DOMRect, viewport: Size): void;
  onLost(): void;
}

/**
 * Tells where an element is, frame by frame while it moves: with a list, an animation, a row that opens above it.
 * While it rests no frames are asked for, as those alone would keep a tenth of a core busy.
 */
export class AnchorWatch {
  #place = '';
  #movedAt = 0;
  #frame = 0;
  #watching = new AbortController();
  #resting: { disconnect(): void }[] = [];

  constructor(private readonly options: AnchorWatchOptions) {}

  start(): void {
    this.#watching = new AbortController();
    const { signal } = this.#watching;
    window.addEventListener('resize', () => this.#check(), { signal });
    window.addEventListener('scroll', () => this.#check(), { signal, capture: true, passive: true });
    this.#place = '';
    this.#follow();
  }

  stop(): void {
    this.#watching.abort();
    this.#wake();
  }

  /** With the next frame, for what stands beside the anchor and has changed its own size. */
  tellAgain(): void {
    this.#place = '';
    this.#wake();
    this.#frame = requestAnimationFrame(() => this.#follow());
  }

  #follow(): void {
    this.#wake();
    const anchor = this.#findAnchor();
    if (!anchor) return this.options.onLost();
    const place = placeOf(anchor);
    if (place !== this.#place) {
      this.#place = place;
      this.#movedAt = performance.now();
      this.options.onMove(anchor.getBoundingClientRect(), viewport());
    }
    if (performance.now() - this.#movedAt < REST_AFTER_MS) this.#frame = requestAnimationFrame(() => this.#follow());
    else this.#rest(anchor);
  }

  /** The observer looks at a window just as large as the anchor, which can't move without leaving it in part. */
  #rest(anchor: HTMLElement): void {
    const { left, top, right, bottom } = anchor.getBoundingClientRect();
    const { width, height } = viewport();
    const rootMargin = [top, width - right, height - bottom, left].map((side) => `${-Math.floor(side)}px`).join(' ');
    const leaving = new IntersectionObserver(() => this.#check(), { root: document, rootMargin, threshold: everyPercent });
    const resizing = new ResizeObserver(() => this.#check());
    this.#resting = [leaving, resizing];
    for (const observer of [leaving, resizing]) observer.observe(anchor);
  }

  #check(): void {
    const anchor = this.#findAnchor();
    if (!anchor || placeOf(anchor) !== this.#place) this.#follow();
  }

  #wake(): void {
    cancelAnimationFrame(this.#frame);
    for (const observer of this.#resting) observer.disconnect();
    this.#resting = [];
  }

  #findAnchor(): HTMLElement | undefined {
    return this.options.anchors.find((anchor) => {
      const { width, height } = anchor.getBoundingClientRect();
      return width > 0 && height > 0;
    });
  }
}

const viewport = (): Size => ({ width: window.innerWidth, height: window.innerHeight });

function placeOf(anchor: HTMLElement): string {
  const { left, top, width, height } = anchor.getBoundingClientRect();
  return [left, top, width, height, window.innerWidth, window.innerHeight].join(' ');
}
