import { FadeEngine } from '#core/motion/fadeEngine';
import { beginAtOnce, reducedMotion } from '#core/motion/motion';
import { rowsInView } from './rowsInView';

/** One load of a list. Its loader hands it back at every step. */
export interface RevealContext {
  readonly animate: boolean;
  readonly generation: number;
  readonly signature: string;
}

export interface ListRevealOptions {
  /** Holds the rows. */
  contentId?: string;
  /** Nothing shows until `releaseInitialReveal`. */
  deferInitialReveal?: boolean;
  rowSelector?: string;
  /** Must be visible for anything to move. */
  tableId?: string;
  /** Scrolls. */
  viewportId?: string;
}

type Stage = 'exit' | 'entry';

const exitDuration = 160;
const entryDuration = 220;
const entryStagger = 45;
const entryOffset = 'translateY(12px)';

/** The query, whatever the order of its fields and choices. */
function signatureOf(value: unknown): string {
  return JSON.stringify(normalise(value));
}

function normalise(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(normalise).sort((first, second) => (JSON.stringify(first) < JSON.stringify(second) ? -1 : 1));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value)
      .sort(([first], [second]) => (first < second ? -1 : 1))
      .map(([key, member]) => [key, normalise(member)]),
  );
}

/**
 * Fades a list's rows out before it is drawn anew and brings the new ones in, one
 * after another. Every load has a generation, so that a loader can tell whether
 * a newer one has taken over.
 */
export class ListRevealAnimation {
  readonly #contentId: string;
  readonly #rowSelector: string;
  readonly #tableId: string;
  readonly #viewportId: string;

  #generation = 0;
  #signature: string | null = null;
  #isReleased: boolean;
  /** Drawn, but held back until the first reveal. */
  #waiting: { context: RevealContext; animate: boolean } | null = null;

  #stage: Stage | null = null;
  #stageGeneration = 0;
  #rows: HTMLElement[] = [];
  #animations: Animation[] = [];
  #frame = 0;
  #scrollTop = 0;
  #scroller: HTMLElement | null = null;

  constructor(options: ListRevealOptions = {}) {
    this.#contentId = options.contentId ?? 'transactionContent';
    this.#rowSelector = options.rowSelector ?? ':scope > .rowContainer, :scope > .totalDayAmount, :scope > .totalMonthAmount';
    this.#tableId = options.tableId ?? 'transactionTable';
    this.#viewportId = options.viewportId ?? 'transactionListScroll';
    this.#isReleased = !options.deferInitialReveal;
    reducedMotion.addEventListener('change', this.#onMotionChange);
  }

  /** Starts a load, which makes all earlier ones stale. A query that is shown already doesn't move again. */
  begin({ animateList = true, ...query }: { animateList?: boolean; [member: string]: unknown } = {}): RevealContext {
    this.#generation++;
    this.#reset();
    this.#followScrolling();
    if (!this.#isReleased) this.#content?.style.setProperty('opacity', '0');
    const signature = signatureOf(query);
    const isNews = !this.#isReleased || signature !== this.#signature;
    // Whether the first reveal can move shows only when it is released: until then the page is covered.
    const animate = animateList && isNews && (!this.#isReleased || this.#canAnimate());
    return { animate, generation: this.#generation, signature };
  }

  isCurrent(context: RevealContext | null | undefined): boolean {
    return context?.generation === this.#generation;
  }

  /** False when a newer load has begun meanwhile: the caller must not draw. */
  async exit(context: RevealContext): Promise<boolean> {
    if (!this.isCurrent(context)) return false;
    const rows = context.animate && this.#canAnimate() ? this.#visibleRows() : [];
    if (rows.length === 0) return true;
    this.#start('exit', context, rows);
    const timing = { duration: exitDuration, easing: 'cubic-bezier(0.32, 0, 0.67, 0)', fill: 'forwards' } as const;
    this.#animations = rows.map((row) => row.animate({ opacity: [1, 0] }, timing));
    beginAtOnce(this.#animations);
    await this.#ended();
    return this.isCurrent(context);
  }

  reveal(context: RevealContext): void {
    if (!this.isCurrent(context)) return;
    this.#signature = context.signature;
    this.#show(context, context.animate);
  }

  /** For a load that has nothing to show after all. */
  cancel(context: RevealContext | null | undefined): void {
    if (context && this.isCurrent(context)) this.#show(context, false);
  }

  cancelActive(): void {
    this.#reset();
    if (this.#isReleased) this.#showContent();
  }

  /** Ends all open loads; the next one animates in any case. */
  invalidate(): void {
    this.#generation++;
    this.#signature = null;
    this.cancelActive();
  }

  releaseInitialReveal(): void {
    if (this.#isReleased) return;
    this.#isReleased = true;
    const waiting = this.#waiting;
    if (waiting && this.isCurrent(waiting.context)) this.#show(waiting.context, waiting.animate);
  }

  destroy(): void {
    this.#generation++;
    this.#reset();
    this.#showContent();
    this.#scroller?.removeEventListener('scroll', this.#onScroll);
    reducedMotion.removeEventListener('change', this.#onMotionChange);
  }

  get #content(): HTMLElement | null {
    return document.getElementById(this.#contentId);
  }

  get #viewport(): HTMLElement | null {
    return document.getElementById(this.#viewportId);
  }

  #canAnimate(): boolean {
    const [table, viewport] = [document.getElementById(this.#tableId), this.#viewport];
    if (reducedMotion.matches || document.hidden || !table || !viewport || !this.#content) return false;
    return viewport.clientHeight > 0 && viewport.clientWidth > 0 && FadeEngine.isVisible({ el: table });
  }

  #visibleRows(): HTMLElement[] {
    const [content, viewport] = [this.#content, this.#viewport];
    return content && viewport ? rowsInView(content.querySelectorAll(this.#rowSelector), viewport) : [];
  }

  #show(context: RevealContext, animate: boolean): void {
    this.#reset();
    if (!this.#isReleased) {
      this.#waiting = { context, animate };
      return;
    }
    const rows = animate && this.#canAnimate() ? this.#visibleRows() : [];
    if (rows.length > 0) this.#enter(context, rows);
    this.#showContent();
  }

  #start(stage: Stage, context: RevealContext, rows: HTMLElement[]): void {
    this.#stage = stage;
    this.#stageGeneration = context.generation;
    this.#rows = rows;
    this.#scrollTop = this.#viewport?.scrollTop ?? 0;
    for (const { style } of rows) style.willChange = stage === 'exit' ? 'opacity' : 'opacity, transform';
  }

  #enter(context: RevealContext, rows: HTMLElement[]): void {
    this.#start('entry', context, rows);
    for (const { style } of rows) {
      style.opacity = '0';
      style.transform = entryOffset;
    }
    this.#frame = requestAnimationFrame(() => {
      if (!this.#canAnimate()) return this.#reset();
      const timing = { duration: entryDuration, easing: 'cubic-bezier(0.33, 1, 0.68, 1)', fill: 'both' } as const;
      const moves = { opacity: [0, 1], transform: [entryOffset, 'none'] };
      this.#animations = rows.map((row, index) => row.animate(moves, { ...timing, delay: index * entryStagger }));
      void this.#ended().then(() => {
        if (this.#stageGeneration === context.generation) this.#reset();
      });
    });
  }

  /** A cancelled animation has ended as well. */
  async #ended(): Promise<void> {
    await Promise.allSettled(this.#animations.map((animation) => animation.finished));
  }

  #showContent(): void {
    this.#content?.style.removeProperty('opacity');
  }

  #reset(): void {
    cancelAnimationFrame(this.#frame);
    const [animations, rows] = [this.#animations, this.#rows];
    this.#animations = [];
    this.#rows = [];
    this.#stage = null;
    this.#stageGeneration = 0;
    this.#waiting = null;
    for (const animation of animations) animation.cancel();
    for (const { style } of rows) for (const property of ['opacity', 'transform', 'will-change']) style.removeProperty(property);
  }

  #followScrolling(): void {
    const viewport = this.#viewport;
    if (viewport === this.#scroller) return;
    this.#scroller?.removeEventListener('scroll', this.#onScroll);
    this.#scroller = viewport;
    viewport?.addEventListener('scroll', this.#onScroll, { passive: true });
  }

  /** Nobody waits for a row to fade who is already past it. */
  readonly #onScroll = (): void => {
    const scrollTop = this.#scroller?.scrollTop ?? 0;
    if (this.#stage === null || scrollTop === this.#scrollTop) return;
    this.#scrollTop = scrollTop;
    if (this.#stage === 'exit') for (const animation of this.#animations) animation.finish();
    else if (this.#stage === 'entry') this.#reset();
  };

  readonly #onMotionChange = (): void => {
    if (!reducedMotion.matches) return;
    const waiting = this.#waiting;
    this.#reset();
    if (this.#isReleased) this.#showContent();
    else if (waiting) this.#waiting = { ...waiting, animate: false };
  };
}
