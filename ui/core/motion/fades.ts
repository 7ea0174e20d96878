/*
 * Runs the fades of single elements and settles which of several requests counts. Each request
 * first supersedes the one before it, then waits for its delay, and starts a fade that writes its
 * end state inline and animates over it with the Web Animations API. Every wait can be overtaken,
 * so the steps after it compare their generation with the element's newest. When the animation
 * ends, the inline styles stay and the animation is dropped.
 */
import { isWarm, warmFadeEngine } from './fadeWarmUp';
import { nextFrame } from './motion';

interface FadeOptions {
  duration: number;
  slide: boolean;
}

interface FadeInOptions extends FadeOptions {
  display: string;
  onStart: () => void;
}

interface FadeState {
  /** Grows with every request; a step that waited goes on only if its number is still the newest. */
  generation: number;
  delayTimer?: number;
  animation?: Animation;
  /** The engine moved the element and has to put it back. */
  moved: boolean;
  /**
   * Set only when a fade-out has finished; tells setDisplay that the opacity of 0 comes from the
   * engine.
   */
  fadedOut: boolean;
}

const inPlace = 'translate3d(0, 0, 0)';
const low = 'translate3d(0, 6px, 0)';

/**
 * Held weakly, so the state goes when the element does.
 */
const states = new WeakMap<Element, FadeState>();

function stateOf(el: Element): FadeState {
  let state = states.get(el);
  if (!state) states.set(el, (state = { generation: 0, moved: false, fadedOut: false }));
  return state;
}

function move(el: HTMLElement, state: FadeState, transform: string): void {
  el.style.transform = transform;
  state.moved = true;
}

function putBack(el: HTMLElement, state: FadeState): void {
  // A transform that the engine didn't set is left alone.
  if (state.moved) el.style.transform = '';
  state.moved = false;
}

/** Drops every earlier request. True when a running fade was cut short where it stood. */
export function supersede(el: HTMLElement, keepPlace: boolean): boolean {
  const state = stateOf(el);
  state.generation++;
  window.clearTimeout(state.delayTimer);
  const { animation } = state;
  if (!animation) return false;
  // The computed values have to be copied while the animation still applies. After the cancel only
  // the inline end state would remain, and the element would jump to it.
  if (keepPlace) {
    const { opacity, transform } = getComputedStyle(el);
    el.style.opacity = opacity;
    if (state.moved) el.style.transform = transform;
  }
  animation.cancel();
  state.animation = undefined;
  return keepPlace;
}

interface Fade {
  el: HTMLElement;
  state: FadeState;
  isCurrent: () => boolean;
  /** Took over from a fade under way: goes on from there, without a jump. */
  tookOver: boolean;
}

/** After the delay, unless somebody asks for something else meanwhile. */
function request(el: HTMLElement, delay: number, run: (fade: Fade) => void): void {
  const state = stateOf(el);
  // Only a request without delay goes on from the present look. A delayed one drops the running
  // fade to its end state and later starts afresh.
  const tookOver = supersede(el, delay === 0);
  const { generation } = state;
  const start = () => run({ el, state, tookOver, isCurrent: () => state.generation === generation });
  if (delay > 0) state.delayTimer = window.setTimeout(start, delay);
  else start();
}

function track({ el, state }: Fade, keyframes: Keyframe[], duration: number, easing: string, finish: () => void): void {
  const animation = el.animate(keyframes, { duration, easing, fill: 'both' });
  state.animation = animation;
  animation.onfinish = () => {
    // A fade that has been superseded must not write its end state over the newer one.
    if (state.animation !== animation) return;
    state.animation = undefined;
    finish();
    // The inline style now says the same; a held end state would overrule later changes.
    animation.cancel();
  };
}

function startFadeIn(fade: Fade, { duration, display, slide, onStart }: FadeInOptions): void {
  const { el, state, isCurrent, tookOver } = fade;
  const finish = () => {
    el.style.opacity = '1';
    putBack(el, state);
    el.style.willChange = '';
  };

  state.fadedOut = false;
  el.style.display = display;
  el.style.transition = '';
  // After a takeover opacity and transform already hold the point where the last fade was cut
  // short, such as 0.6, and a reset would make the element flash.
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
    // The frames give the browser time to render the starting styles before the animation begins.
    await nextFrame();
    if (isCurrent()) await nextFrame();
    if (!isCurrent()) return;
    onStart();
    // The callback may itself have asked for another fade or cleared this one.
    if (!isCurrent()) return;
    // Read before the next lines overwrite them: these are the first keyframe, either 0 and the
    // low place or the point of the takeover.
    const { opacity, transform } = el.style;
    el.style.opacity = '1';
    if (state.moved) el.style.transform = inPlace;
    // Follows the element's actual state, not the slide option: a fade that took over from a
    // sliding one still has to bring the element back.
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

function startFadeOut(fade: Fade, { duration, slide }: FadeOptions): void {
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
    // Computed values serve a fresh start and a takeover alike, so tookOver isn't needed here.
    // They are read before the inline end state is written.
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

export function fadeIn(el: HTMLElement, delay: number, options: FadeInOptions): void {
  request(el, delay, (fade) => startFadeIn(fade, options));
}

export function fadeOut(el: HTMLElement, delay: number, options: FadeOptions): void {
  request(el, delay, (fade) => startFadeOut(fade, options));
}

export function setDisplay(el: HTMLElement, display: string): void {
  el.style.display = display;
  const state = states.get(el);
  // A fade still under way hasn't set the flag, so its opacity isn't touched here.
  if (display === 'none' || !state?.fadedOut) return;
  // What a finished fade left transparent would otherwise be shown, yet not be seen.
  el.style.opacity = '';
  state.fadedOut = false;
}
