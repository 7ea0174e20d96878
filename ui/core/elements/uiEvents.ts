import './pressOnce';
import { requestWindowResize } from '../hostBridge';
import { warnOfTakenClicks } from './clickOwners';
import { UiElement } from './element';
import { KeyedListeners } from './listeners';
import { pause } from '../motion/motion';

type ElementLike = UiElement | Element | null | undefined;

interface DispatchOptions {
  bubbles?: boolean;
  cancelable?: boolean;
  composed?: boolean;
  detail?: unknown;
}

const listeners = new KeyedListeners();
const elementNumbers = new WeakMap<Element, number>();
let lastNumber = 0;

function numberOf(el: Element): number {
  const number = elementNumbers.get(el) ?? ++lastNumber;
  elementNumbers.set(el, number);
  return number;
}

const unwrap = (element: ElementLike) => (element instanceof UiElement ? element.el : element);

/** The smallest rectangle around all that take up room. */
function enclose(elements: readonly Element[]): DOMRect | null {
  const boxes = elements.map((el) => el.getBoundingClientRect()).filter(({ width, height }) => width || height);
  if (!boxes.length) return null;
  const left = Math.min(...boxes.map((box) => box.left));
  const top = Math.min(...boxes.map((box) => box.top));
  const right = Math.max(...boxes.map((box) => box.right));
  const bottom = Math.max(...boxes.map((box) => box.bottom));
  return new DOMRect(left, top, right - left, bottom - top);
}

function distanceTo({ left, top, right, bottom }: DOMRect, { clientX, clientY }: PointerEvent): number {
  return Math.hypot(Math.max(left - clientX, 0, clientX - right), Math.max(top - clientY, 0, clientY - bottom));
}

export const UiEvents = {
  /** One listener for all elements that match, now or later; the last handler of a selector holds. */
  onClick(selector: string, handler: (event: MouseEvent, matched: HTMLElement) => unknown): void {
    if (import.meta.env.DEV) warnOfTakenClicks(selector);
    const listener = async (event: Event) => {
      const matched = event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null;
      if (matched && document.body.contains(matched)) await handler(event as MouseEvent, matched);
    };
    listeners.upsert(document.body, 'click', `delegate:${selector}`, listener);
  },

  /** Calls the handler only when the field's value differs from the one it last heard of. */
  onChange(id: string, handler: (event: Event) => unknown, type = 'input'): void {
    const field = document.getElementById(id);
    if (!field) return;
    const element = new UiElement(field);
    let known = element.value();
    const listener = async (event: Event) => {
      const value = element.value();
      if (value === known) return;
      known = value;
      await handler(event);
    };
    listeners.upsert(field, type, `onChange:${id}`, listener);
  },

  /** Calls back once, when the pointer has moved further away from the elements than the distance. */
  mouseOutDistance(watched: ElementLike | readonly ElementLike[], callback: () => void, distance = 80, graceMs = 120): void {
    const elements = [watched]
      .flat()
      .map((one) => unwrap(one as ElementLike))
      .filter((el) => el instanceof Element);
    if (!elements.length) return;
    const key = `mouseOutDistance:${numberOf(elements[0])}`;
    const start = performance.now();
    const isAway = (event: PointerEvent) => {
      // Out of the window it moves unseen.
      if (event.type === 'pointerleave') return true;
      const area = enclose(elements);
      return performance.now() - start >= graceMs && area !== null && distanceTo(area, event) > distance;
    };
    const places = [
      [document, 'pointermove'],
      [document.documentElement, 'pointerleave'],
    ] as const;
    const listener = (event: Event) => {
      if (!isAway(event as PointerEvent)) return;
      for (const [target, type] of places) listeners.remove(target, type, key);
      callback();
    };
    for (const [target, type] of places) listeners.upsert(target, type, key, listener, { passive: true });
  },

  /** False when a listener cancelled the event, or there is no target. */
  dispatch(target: ElementLike, type: string, options: DispatchOptions = {}): boolean {
    const event = new CustomEvent(type, { bubbles: true, composed: true, detail: {}, ...options });
    return unwrap(target)?.dispatchEvent(event) ?? false;
  },

  wait: pause,

  /** The way back to the sign-in window; the caller reloads the page after it. */
  fadeAndResizeBody(): void {
    const body = new UiElement(document.body);
    body.fadeOut(200);
    body.timeout(() => {
      body.empty();
      void requestWindowResize({ width: 380, height: 500, animate: true, isLogin: true });
    }, 0);
  },
};
