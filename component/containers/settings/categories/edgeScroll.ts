const frameMs = 16.7;
const longestStepMs = 34;
const slowest = 1.8;
const acceleration = 10.2;

interface Target {
  list: HTMLElement;
  column: HTMLElement;
  event: MouseEvent;
}

/** Scrolls a list while something is held near its upper or lower edge, the faster the nearer. */
export class EdgeScroll {
  #target: Target | null = null;
  #frame = 0;
  #lastFrameAt = 0;

  /** `onScroll` hears of every step: other things lie under the pointer now. */
  constructor(private readonly onScroll: (event: MouseEvent) => void) {}

  follow(list: HTMLElement, column: HTMLElement, event: MouseEvent): void {
    const target = { list, column, event };
    if (velocityAt(target) === 0) return this.stop();
    this.#target = target;
    if (this.#frame) return;
    this.#lastFrameAt = 0;
    this.#frame = requestAnimationFrame((time) => this.#step(time));
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.#target = null;
  }

  #step(time: number): void {
    this.#frame = 0;
    const target = this.#target;
    const velocity = target ? velocityAt(target) : 0;
    if (!target || velocity === 0) return this.stop();
    const elapsed = this.#lastFrameAt ? Math.min(longestStepMs, Math.max(0, time - this.#lastFrameAt)) : frameMs;
    this.#lastFrameAt = time;
    const before = target.list.scrollTop;
    target.list.scrollTop += (elapsed / frameMs) * velocity;
    if (Math.abs(target.list.scrollTop - before) < 0.5) return this.stop();
    this.onScroll(target.event);
    if (this.#target) this.#frame = requestAnimationFrame((next) => this.#step(next));
  }
}

/** In pixels per frame; below zero upwards. */
function velocityAt({ list, column, event: { clientX, clientY } }: Target): number {
  const { left, right, top, bottom } = column.getBoundingClientRect();
  const isInside = clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  if (!isInside || list.scrollHeight <= list.clientHeight + 1) return 0;
  const edges = list.getBoundingClientRect();
  const zone = Math.min(76, Math.max(44, 0.18 * edges.height));
  const speed = (depth: number) => slowest + acceleration * Math.min(1, Math.max(0, depth / zone));
  if (clientY < edges.top + zone) return -speed(edges.top + zone - clientY);
  return clientY > edges.bottom - zone ? speed(clientY - (edges.bottom - zone)) : 0;
}
