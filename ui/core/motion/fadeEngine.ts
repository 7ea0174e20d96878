/*
 * Offers fading, plain showing and hiding, visibility checks and timers for anything that wraps an
 * element. Fades are cleaned of odd numbers here and handed to the fades module, which keeps the
 * state of each element and decides which request is current. Plain changes of display go through
 * setDisplay and leave that state's request number alone, so they don't end a fade. Apart from
 * isVisible and the warm-up, the methods return the wrapper for chaining, and do nothing else when
 * its element is null.
 */
import { fadeIn, fadeOut, setDisplay, supersede } from './fades';
import { warmFadeEngine } from './fadeWarmUp';
import { reducedMotion } from './motion';

export { warmFadeEngine };

/** What the engine needs of a `UiElement`. */
export interface FadeTarget {
  readonly el: HTMLElement | null;
  /**
   * Created by the first timeout call; holds the pending timers by id, class or symbol.
   */
  timeouts?: Map<string | symbol, number>;
}

interface BooleanFadeTarget extends FadeTarget {
  fadeIn(duration: number, display?: string, delay?: number): unknown;
  fadeOut(duration: number, delay?: number): unknown;
}

/**
 * Negative values, NaN and what can't be read as a number become 0, which means at once: -5 gives
 * 0, and so does undefined.
 */
const milliseconds = (value: number) => Math.max(0, Number(value) || 0);

/**
 * Without a delay the work is done before the call returns, so the caller can rely on the new
 * display in its next line.
 */
function afterDelay(delay: number, run: () => void): void {
  if (delay > 0) window.setTimeout(run, delay);
  else run();
}

function isSeen(el: HTMLElement): boolean {
  // The hidden attribute is asked for separately, since an inline display: block would override
  // its effect and checkVisibility would then say yes.
  if (!el.isConnected || el.hidden) return false;
  if (el.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return true;
  // Such an element has no box of its own; its children stand in its parent's.
  const { display, opacity, visibility } = getComputedStyle(el);
  const isTransparentToLayout = display === 'contents' && opacity !== '0' && visibility === 'visible';
  // Climbs until an ancestor has a box or fails a check; without a parent the answer is no.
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
    // The user's motion setting is read at the time of the call. Reduced motion takes away the
    // slide but keeps the change of opacity.
    const options = {
      duration: milliseconds(duration),
      display,
      slide: slide && !reducedMotion.matches,
      onStart: () => onStart?.(target),
    };
    if (target.el) fadeIn(target.el, milliseconds(delay), options);
    return target;
  },

  fadeOut<T extends FadeTarget>(target: T, duration: number, delay = 0, slide = true): T {
    const options = { duration: milliseconds(duration), slide: slide && !reducedMotion.matches };
    if (target.el) fadeOut(target.el, milliseconds(delay), options);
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
      // Goes through the wrapper's own methods, not the engine's, so whatever the wrapper does in
      // them applies here too.
      target.fadeIn(fadeInMs, display, fadeInDelay);
    } else {
      // Has to be read before the fade-out sets none; toggle takes it from here to restore the
      // display.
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
    // Only the inline style counts: an element without an inline display is taken for hidden, even
    // if a stylesheet shows it.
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
    // Comes before the cancelling, so that a fade still waiting for its delay, the warm-up or a
    // frame finds itself outdated and doesn't begin afterwards.
    supersede(el, false);
    el.style.willChange = '';
    // Catches what the engine doesn't track, CSS transitions and animations on the element
    // included.
    for (const animation of el.getAnimations()) animation.cancel();
    return target;
  },

  /** A later call through the same wrapper replaces a pending one. */
  timeout<T extends FadeTarget>(target: T, run: (target: T) => void, ms: number): T {
    const { el } = target;
    if (!el) return target;
    const timeouts = (target.timeouts ??= new Map());
    // With neither id nor class the key is a new symbol, which matches no earlier timer, so such
    // calls don't replace each other.
    const key = el.id || el.getAttribute('class') || Symbol('timeout');
    window.clearTimeout(timeouts.get(key));
    const timer = window.setTimeout(() => {
      // Removed before the callback runs: a callback that sets a new timeout under the same key
      // keeps its entry.
      timeouts.delete(key);
      run(target);
    }, ms);
    timeouts.set(key, timer);
    return target;
  },
};
