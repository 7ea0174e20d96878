import { UiElement } from '../elements/element';
import { easingOf, type Easing } from './easing';
import { FadeEngine } from './fadeEngine';
import { reducedMotion } from './motion';
import { formatNumberText, parseNumberText, resolveNumberFormat, type NumberFormat } from './numberText';

export interface NumberAnimationOptions {
  /** Milliseconds. */
  duration?: number;
  /** Taken from the texts when not given, as are `grouped`, `prefix` and `suffix`. */
  decimals?: number;
  grouped?: boolean;
  prefix?: string;
  suffix?: string;
  easing?: Easing;
  animateHidden?: boolean;
  /** Where to start, instead of at the number shown. */
  from?: unknown;
}

type Single = string | UiElement | Element | { el: Element | null } | null | undefined;
type NumberTargets = Single | Iterable<Single>;

/** A change of number under way in one element. */
export interface NumberRun {
  readonly end: number;
  readonly finalText: string;
  /** The text that stands for what is seen at this moment. */
  readonly text: string;
  /** Where the number is at this moment; read from the text when not given. */
  readonly value?: number;
  cancel(): void;
}

export interface NumberChange {
  el: HTMLElement;
  start: number;
  end: number;
  finalText: string;
  format: NumberFormat;
  duration: number;
  ease: (progress: number) => number;
  /** Shows the final text and ends the run. */
  finish: () => void;
  /** Writes into the element without its observers noticing. */
  write: (content: string | Node) => void;
}

interface AnimatorKind {
  duration: number;
  longest: number;
  /** Settles when the element can be measured; null when it can be at once. */
  whenReady?: (el: HTMLElement) => Promise<void> | null;
  /** Null when there is nothing to move. */
  begin: (change: NumberChange) => NumberRun | null;
}

const clamp = (value: number, most: number) => Math.min(most, Math.max(0, value));

function formatWishes({ decimals, grouped, prefix, suffix }: NumberAnimationOptions): Partial<NumberFormat> {
  const digits = decimals === undefined ? undefined : Math.floor(clamp(Number.isFinite(decimals) ? decimals : 0, 8));
  return { decimals: digits, grouped, prefix, suffix };
}

function elementOf(target: Single): HTMLElement | null {
  if (typeof target === 'string') return document.querySelector(target);
  const el = target instanceof Element ? target : target?.el;
  return el instanceof Element ? (el as HTMLElement) : null;
}

function elementsOf(targets: NumberTargets): HTMLElement[] {
  if (typeof targets === 'string') return Array.from(document.querySelectorAll<HTMLElement>(targets));
  const list = targets && Symbol.iterator in targets ? Array.from(targets as Iterable<Single>) : [targets as Single];
  return list.map(elementOf).filter((el) => el !== null);
}

/**
 * Moves the number in an element to another value; how it moves is the kind's.
 * An element has one change at a time, and a new one takes over from where the
 * old one stands.
 */
export class NumberAnimator {
  readonly #kind: AnimatorKind;
  readonly #runs = new WeakMap<HTMLElement, NumberRun>();
  readonly #lastValues = new WeakMap<HTMLElement, number>();
  readonly #observers = new WeakMap<HTMLElement, MutationObserver>();
  /** The newest request of an element that isn't ready yet. */
  readonly #waiting = new WeakMap<HTMLElement, symbol>();

  constructor(kind: AnimatorKind) {
    this.#kind = kind;
  }

  animate(target: Single, value: unknown, options: NumberAnimationOptions = {}): void {
    const el = elementOf(target);
    if (el) this.#animate(el, value, options);
  }

  to(target: Single, value: unknown, options?: NumberAnimationOptions): void {
    this.animate(target, value, options);
  }

  /** Shows the final number, or with `jump` false leaves the one that is seen. */
  stop(targets: NumberTargets, jump = true): void {
    for (const el of elementsOf(targets)) this.#end(el, jump);
  }

  /** Moves the numbers whenever someone else changes their text; gives a function that ends it. */
  observe(targets: NumberTargets, options: NumberAnimationOptions = {}): () => void {
    const elements = elementsOf(targets);
    for (const el of elements) {
      const known = parseNumberText(el.textContent);
      if (known.isNumeric) this.#lastValues.set(el, known.value);
      this.#observers.get(el)?.disconnect();
      const observer = new MutationObserver(() => this.#follow(el, options));
      observer.observe(el, { characterData: true, childList: true, subtree: true });
      this.#observers.set(el, observer);
    }
    return () => this.disconnect(elements);
  }

  disconnect(targets: NumberTargets): void {
    for (const el of elementsOf(targets)) {
      this.#observers.get(el)?.disconnect();
      this.#observers.delete(el);
      this.#lastValues.delete(el);
      this.#end(el);
    }
  }

  #animate(el: HTMLElement, value: unknown, options: NumberAnimationOptions, isReady = false): void {
    const goal = parseNumberText(value);
    if (!goal.isNumeric) {
      this.#end(el);
      this.#write(el, goal.text);
      this.#lastValues.delete(el);
      return;
    }

    const ready = isReady ? null : this.#kind.whenReady?.(el);
    if (ready) {
      const request = Symbol('request');
      this.#waiting.set(el, request);
      void ready.then(() => {
        if (this.#waiting.get(el) === request && el.isConnected) this.#animate(el, value, options, true);
      });
      return;
    }

    this.#waiting.delete(el);
    const run = this.#runs.get(el);
    const shown = parseNumberText(run?.text ?? el.textContent);
    const from = parseNumberText(options.from);
    const start = from.isNumeric ? from.value : (run?.value ?? shown.value);
    const end = goal.value;
    const format = resolveNumberFormat(shown, goal, formatWishes(options));
    const finalText = formatNumberText(end, format);
    if (run?.end === end && run.finalText === finalText) return;

    this.#end(el);
    const duration = this.#duration(options);
    const finish = () => {
      this.#runs.delete(el);
      this.#write(el, finalText);
      this.#lastValues.set(el, end);
    };
    if (!Number.isFinite(start) || start === end || !this.#mayMove(el, duration, options)) {
      finish();
      return;
    }
    const write = (content: string | Node) => this.#write(el, content);
    const next = this.#kind.begin({ el, start, end, finalText, format, duration, ease: easingOf(options.easing), finish, write });
    if (next) this.#runs.set(el, next);
    else finish();
  }

  #follow(el: HTMLElement, options: NumberAnimationOptions): void {
    const next = parseNumberText(el.textContent);
    const last = this.#lastValues.get(el);
    this.#runs.get(el)?.cancel();
    this.#runs.delete(el);
    if (!next.isNumeric) {
      this.#lastValues.delete(el);
      return;
    }
    this.#lastValues.set(el, next.value);
    if (last === undefined || last === next.value) return;
    const format = resolveNumberFormat({ ...next, value: last }, next, formatWishes(options));
    this.#write(el, formatNumberText(last, format));
    this.animate(el, next.text, { ...options, from: last });
  }

  #duration({ duration }: NumberAnimationOptions): number {
    return Number.isFinite(duration) ? clamp(duration!, this.#kind.longest) : this.#kind.duration;
  }

  #mayMove(el: HTMLElement, duration: number, { animateHidden }: NumberAnimationOptions): boolean {
    return duration > 0 && !reducedMotion.matches && (animateHidden || FadeEngine.isVisible({ el }));
  }

  #end(el: HTMLElement, jump = false): void {
    this.#waiting.delete(el);
    const run = this.#runs.get(el);
    if (!run) return;
    run.cancel();
    this.#runs.delete(el);
    this.#write(el, jump ? run.finalText : run.text);
    if (jump) this.#lastValues.set(el, run.end);
  }

  #write(el: HTMLElement, content: string | Node): void {
    el.replaceChildren(content);
    // What was written here is no news to the observer.
    this.#observers.get(el)?.takeRecords();
  }
}
