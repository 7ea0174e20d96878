import { isWarm, warmFadeEngine } from './fadeWarmUp';
import { nextFrame, reducedMotion } from './motion';

export { warmFadeEngine };

/** What the engine needs of a `UiElement`. */
export interface FadeTarget {
  readonly el: HTMLElement | null;
  timeouts?: Map<string | symbol, number>;
}

interface BooleanFadeTarget extends FadeTarget {
  fadeIn(duration: number, display?: string, delay?: number): unknown;
  fadeOut(duration: number, delay?: number): unknown;
}

interface FadeState {
  /** Grows with every request; a step that waited goes on only if its number is still the newest. */
  generation: number;
  delayTimer?: number;
  animation?: Animation;
  /** The engine moved the element and has to put it back. */
  moved: boolean;
  fadedOut: boolean;
}

const inPlace = 'translate3d(0, 0, 0)';
const low = 'translate3d(0, 6px, 0)';

const states = new WeakMap<Element, FadeState>();

function stateOf(el: Element): FadeState {
  let state = states.get(el);
  if (!state) states.set(el, (state = { generation: 0, moved: false, fadedOut: false }));
  return state;
}

const milliseconds = (value: number) => Math.max(0, Number(value) || 0);

function move(el: HTMLElement, state: FadeState, transform: string): void {
  el.style.transform = transform;
  state.moved = true;
}

function putBack(el: HTMLElement, state: FadeState): void {
  if (state.moved) el.style.transform = '';
  state.moved = false;
}

/** Drops every earlier request. True when a running fade was cut short where it stood. */
function supersede(el: HTMLElement, state: FadeState, keepPlace: boolean): boolean {
  state.generation++;
  window.clearTimeout(state.delayTimer);
  const { animation } = state;
  if (!animation) return false;
  if (keepPlace) {
    const { opacity, transform } = getComputedStyle(el);
    el.style.opacity = opacity;
    if (state.moved) el.style.transform = transform;
  }
  animation.cancel();
  state.animation = undefined;
  return keepPlace;
}

interface Request {
  el: HTMLElement;
  state: FadeState;
  isCurrent: () => boolean;
  /** Took over from a fade under way: goes on from there, without a jump. */
  tookOver: boolean;
}

function request(el: HTMLElement, delay: number, run: (request: Request) => void): void {
  const state = stateOf(el);
  const tookOver = supersede(el, state, delay === 0);
  const { generation } = state;
  const start = () => run({ el, state, tookOver, isCurrent: () => state.generation === generation });
  if (delay > 0) state.delayTimer = window.setTimeout(start, delay);
  else start();
}

function track({ el, state }: Request, keyframes: Keyframe[], duration: number, easing: string, finish: () => void): void {
  const animation = el.animate(keyframes, { duration, easing, fill: 'both' });
  state.animation = animation;
  animation.onfinish = () => {
    if (state.animation !== animation) return;
    state.animation = undefined;
    finish();
    // The inline style now says the same; a held end state would overrule later changes.
    animation.cancel();
  };
}

function startFadeIn(
  fade: Request,
  { duration, display, slide, onStart }: { duration: number; display: string; slide: boolean; onStart: () => void },
): void {
  const { el, state, isCurrent, tookOver } = fade;
  const finish = () => {
    el.style.opacity = '1';
    putBack(el, state);
    el.style.willChange = '';
  };

  state.fadedOut = false;
  el.style.display = display;
  el.style.transition = '';
  if (!tookOver) {
    el.style.opacity = '0';
    if (slide) move(el, state, low);
    else putBack(el, state);
  }
  el.style.willChange = slide ? 'opacity, transform' : 'opacity';
  if (duration === 0) {
    onStart();
    finish();
    return;
  }

  void (async () => {
    if (!isWarm()) await warmFadeEngine();
    await nextFrame();
    if (isCurrent()) await nextFrame();
    if (!isCurrent()) return;
    onStart();
    if (!isCurrent()) return;
    const { opacity, transform } = el.style;
    el.style.opacity = '1';
    if (state.moved) el.style.transform = inPlace;
    const moving = state.moved;
    track(
      fade,
      [
        { opacity, ...(moving && { transform }) },
        { opacity: 1, ...(moving && { transform: inPlace }) },
      ],
      duration,
      'ease-out',
      finish,
    );
  })();
}

function startFadeOut(fade: Request, { duration, slide }: { duration: number; slide: boolean }): void {
  const { el, state, isCurrent } = fade;
  const finish = () => {
    el.style.opacity = '0';
    el.style.display = 'none';
    putBack(el, state);
    el.style.willChange = '';
    state.fadedOut = true;
  };

  el.style.transition = '';
  el.style.willChange = slide ? 'opacity, transform' : 'opacity';
  if (duration === 0) {
    finish();
    return;
  }

  void (async () => {
    if (!isWarm()) await warmFadeEngine();
    if (!isCurrent()) return;
    const { opacity, transform } = getComputedStyle(el);
    el.style.opacity = '0';
    if (slide) move(el, state, low);
    track(
      fade,
      [
        { opacity: opacity || 1, ...(slide && { transform: transform === 'none' ? inPlace : transform }) },
        { opacity: 0, ...(slide && { transform: low }) },
      ],
      duration,
      'ease-in',
      finish,
    );
  })();
}

function setDisplay(el: HTMLElement, display: string): void {
  el.style.display = display;
  const state = states.get(el);
  if (display === 'none' || !state?.fadedOut) return;
  // What a finished fade left transparent would otherwise be shown, yet not be seen.
  el.style.opacity = '';
  state.fadedOut = false;
}

function afterDelay(delay: number, run: () => void): void {
  if (delay > 0) window.setTimeout(run, delay);
  else run();
}

function isSeen(el: HTMLElement): boolean {
  if (!el.isConnected || el.hidden) return false;
  if (el.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return true;
  // Such an element has no box of its own; its children stand in its parent's.
  const { display, opacity, visibility } = getComputedStyle(el);
  const isTransparentToLayout = display === 'contents' && opacity !== '0' && visibility === 'visible';
  return isTransparentToLayout && el.parentElement !== null && isSeen(el.parentElement);
}

/**
 * Shows and hides elements. Of several requests for one element only the newest
 * takes effect, whether the older ones wait, warm up or are under way.
 */
export const FadeEngine = {
  warmFadeEngine,

  fadeIn<T extends FadeTarget>(
    target: T,
    duration: number,
    display = 'block',
    delay = 0,
    onStart?: ((target: T) => void) | null,
    slide = true,
  ): T {
    const options = {
      duration: milliseconds(duration),
      display,
      slide: slide && !reducedMotion.matches,
      onStart: () => onStart?.(target),
    };
    if (target.el) request(target.el, milliseconds(delay), (fade) => startFadeIn(fade, options));
    return target;
  },

  fadeOut<T extends FadeTarget>(target: T, duration: number, delay = 0, slide = true): T {
    const options = { duration: milliseconds(duration), slide: slide && !reducedMotion.matches };
    if (target.el) request(target.el, milliseconds(delay), (fade) => startFadeOut(fade, options));
    return target;
  },

  booleanFade<T extends BooleanFadeTarget>(
    target: T,
    show: boolean,
    fadeInMs: number,
    fadeOutMs: number,
    fadeInDelay = 0,
    fadeOutDelay = 0,
    display = 'block',
  ): T {
    if (!target.el) return target;
    if (show) {
      target.fadeIn(fadeInMs, display, fadeInDelay);
    } else {
      target.el.dataset.originalDisplay = target.el.style.display;
      target.fadeOut(fadeOutMs, fadeOutDelay);
    }
    return target;
  },

  isVisible({ el }: FadeTarget): boolean {
    return el !== null && isSeen(el);
  },

  show<T extends FadeTarget>(target: T, display = 'block', delay = 0): T {
    const { el } = target;
    if (el) afterDelay(delay, () => setDisplay(el, display));
    return target;
  },

  hide<T extends FadeTarget>(target: T, delay = 0): T {
    const { el } = target;
    if (el) afterDelay(delay, () => setDisplay(el, 'none'));
    return target;
  },

  toggle<T extends FadeTarget>(target: T, display = 'block'): T {
    const { el } = target;
    if (!el) return target;
    const current = el.style.display;
    if (current === '' || current === 'none') {
      setDisplay(el, el.dataset.originalDisplay || display);
    } else {
      el.dataset.originalDisplay = current;
      setDisplay(el, 'none');
    }
    return target;
  },

  boolToggle<T extends FadeTarget>(target: T, flag: boolean, display = 'block'): T {
    if (target.el) setDisplay(target.el, flag ? display : 'none');
    return target;
  },

  /** The engine doesn't track this one; `clearAnimations` still ends it. */
  animate<T extends FadeTarget>(
    target: T,
    keyframes: Keyframe[] | PropertyIndexedKeyframes,
    options?: number | KeyframeAnimationOptions,
  ): T {
    target.el?.animate(keyframes, options);
    return target;
  },

  clearAnimations<T extends FadeTarget>(target: T): T {
    const { el } = target;
    if (!el) return target;
    supersede(el, stateOf(el), false);
    el.style.willChange = '';
    for (const animation of el.getAnimations()) animation.cancel();
    return target;
  },

  /** A later call through the same wrapper replaces a pending one. */
  timeout<T extends FadeTarget>(target: T, run: (target: T) => void, ms: number): T {
    const { el } = target;
    if (!el) return target;
    const timeouts = (target.timeouts ??= new Map());
    const key = el.id || el.getAttribute('class') || Symbol('timeout');
    window.clearTimeout(timeouts.get(key));
    const timer = window.setTimeout(() => {
      timeouts.delete(key);
      run(target);
    }, ms);
    timeouts.set(key, timer);
    return target;
  },
};
