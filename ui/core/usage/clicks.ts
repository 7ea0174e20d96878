import { safeId } from '#domain/usage';

interface Click {
  elementKey: string;
  screen: string;
  time: number;
  x: number;
  y: number;
}

const RAGE_CLICKS = 3;
const RAGE_MS = 700;
const RAGE_DISTANCE = 40;

/** The name that a control is known by in usage events, if it has one. */
export function elementKeyOf(target: EventTarget | null): string {
  const keyed = target instanceof Element ? target.closest<HTMLElement>('[data-qem-key]') : null;
  return safeId(keyed?.dataset.qemKey);
}

/** Where in the window a click was, whatever lies there. */
export function describeClick({ clientX, clientY }: MouseEvent, elementKey: string): Record<string, unknown> {
  return {
    click_type: 'normal',
    element_key: elementKey,
    viewport_height_bucket: bucketOf(innerHeight),
    viewport_width_bucket: bucketOf(innerWidth),
    x_percent: percentOf(clientX, innerWidth),
    y_percent: percentOf(clientY, innerHeight),
  };
}

function bucketOf(size: number): string {
  const start = Math.floor(size / 200) * 200;
  return `${start}-${start + 200}`;
}

function percentOf(place: number, size: number): number {
  return Math.round((place / Math.max(1, size)) * 10_000) / 100;
}

/** Notices when somebody clicks one place again and again. */
export class RageClicks {
  #clickHistory: Click[] = [];

  /** True with the click that makes it too many; counting then starts anew. */
  add(click: Click): boolean {
    this.#clickHistory = [...this.#clickHistory, click].filter(({ time }) => click.time - time <= RAGE_MS);
    const isSamePlace = (one: Click) =>
      one.screen === click.screen && one.elementKey === click.elementKey && Math.hypot(one.x - click.x, one.y - click.y) <= RAGE_DISTANCE;
    if (this.#clickHistory.filter(isSamePlace).length < RAGE_CLICKS) return false;
    this.#clickHistory = [];
    return true;
  }
}
