/*
 * Puts FadeEngine to work on elements in the document and judges it mostly by the inline styles
 * that a request leaves behind. The setup before the tests also warms the engine, so later fades
 * don't wait for the warm-up. Each test writes fresh markup into the body and so gets an element
 * without earlier fade state.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { FadeEngine, type FadeTarget } from './fadeEngine';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function target(markup = '<div id="panel" style="width: 40px; height: 20px">Panel</div>'): FadeTarget & { el: HTMLElement } {
  document.body.innerHTML = markup;
  return { el: document.body.querySelector<HTMLElement>('#panel')! };
}

/**
 * Inline styles, not computed ones: a finished fade has to leave transform and willChange empty.
 */
const rest = ({ el }: FadeTarget) => [el!.style.display, el!.style.opacity, el!.style.transform, el!.style.willChange];
const shown = ['block', '1', '', ''];
const hidden = ['none', '0', '', ''];

// The fade-in is asked for while the engine still warms up, and the fade-out follows at once. When
// the warm-up ends, the waiting fade-in has to find itself outdated and leave the element hidden.
beforeAll(async () => {
  const warming = FadeEngine.warmFadeEngine();
  expect(FadeEngine.warmFadeEngine()).toBe(warming);
  const early = target('<p id="panel">Early</p>');
  FadeEngine.fadeIn(early, 10);
  FadeEngine.fadeOut(early, 0);
  await warming;
  await vi.waitFor(() => expect(rest(early)).toEqual(hidden));
  // The probe of the warm-up carries this attribute and has to be gone by now.
  expect(document.querySelector('[aria-hidden]')).toBeNull();
});

afterEach(() => vi.restoreAllMocks());

test('a fade-in takes over from a fade-out without a jump and without hiding the element', async () => {
  const panel = target();
  const displays: string[] = [];
  // Records the display after each batch of style changes, since the end state alone wouldn't tell
  // of a none in between.
  new MutationObserver(() => displays.push(panel.el.style.display)).observe(panel.el, { attributeFilter: ['style'] });
  const opacity = () => Number(getComputedStyle(panel.el).opacity);
  FadeEngine.fadeOut(panel, 2000);
  await vi.waitFor(() => expect(opacity()).toBeLessThan(0.9));
  const before = opacity();
  FadeEngine.fadeIn(panel, 100);
  // One digit of precision allows a difference of less than 0.05.
  expect(opacity()).toBeCloseTo(before, 1);
  // A fade-in writes opacity 1 inline as soon as it starts, so the emptied willChange is what
  // tells of its end.
  await vi.waitFor(() => expect(rest(panel)).toEqual(shown));
  expect(displays).not.toContain('none');
  expect(panel.el.getAnimations()).toEqual([]);
});

test('the newest request wins over a delayed one', async () => {
  const panel = target();
  const onStart = vi.fn();
  FadeEngine.fadeIn(panel, 20, 'block', 50, onStart);
  FadeEngine.fadeOut(panel, 0);
  // Longer than the delay of 50 ms and the fade of 20 ms together, so a fade-in still pending
  // would show by now.
  await wait(120);
  expect(rest(panel)).toEqual(hidden);
  expect(onStart).not.toHaveBeenCalled();
});

test('hiding leaves a delayed fade-in alone, clearing drops it', async () => {
  const panel = target();
  FadeEngine.fadeIn(panel, 10, 'flex', 40);
  // Hiding only sets the display and supersedes nothing: the timer of 40 ms runs on and sets flex.
  FadeEngine.hide(panel);
  await vi.waitFor(() => expect(panel.el.style.display).toBe('flex'));
  FadeEngine.fadeIn(panel, 10, 'flex', 40);
  FadeEngine.clearAnimations(panel);
  FadeEngine.hide(panel);
  await wait(100);
  expect(panel.el.style.display).toBe('none');
});

// Nothing is awaited here: with a duration of 0 both fades have to finish within the call.
test('without a duration it is all done at once', () => {
  const panel = target();
  const onStart = vi.fn();
  FadeEngine.fadeOut(panel, 0);
  expect(rest(panel)).toEqual(hidden);
  FadeEngine.fadeIn(panel, 0, 'block', 0, onStart);
  expect(rest(panel)).toEqual(shown);
  expect(onStart).toHaveBeenCalledExactlyOnceWith(panel);
});

test('what a fade has hidden can be seen again when it is plainly shown', () => {
  const panel = target();
  FadeEngine.fadeOut(panel, 0);
  // The fade-out left opacity 0 inline, which counts as unseen; showing has to clear it along with
  // the display.
  FadeEngine.show(panel);
  expect(FadeEngine.isVisible(panel)).toBe(true);
});

test('a toggle brings back the display that it took away', () => {
  const panel = target('<div id="panel"></div>');
  FadeEngine.toggle(panel, 'grid');
  expect(panel.el.style.display).toBe('grid');
  // Remembers grid before hiding, so the next call doesn't fall back on its default, block.
  FadeEngine.toggle(panel);
  expect(panel.el.style.display).toBe('none');
  FadeEngine.toggle(panel);
  expect(panel.el.style.display).toBe('grid');
});

// The attribute needs a check of its own, because an inline display overrides its effect. An
// element with display: contents has no box, so its parent decides.
test.each([
  ['in plain sight', '<p id="panel">x</p>', true],
  ['hidden by attribute, whatever its style', '<p id="panel" hidden style="display: block">x</p>', false],
  ['in a transparent area', '<div style="opacity: 0"><p id="panel">x</p></div>', false],
  ['in an invisible area', '<div style="visibility: hidden"><p id="panel">x</p></div>', false],
  ['in a hidden area', '<div style="display: none"><p id="panel">x</p></div>', false],
  ['without a box of its own', '<div id="panel" style="display: contents">x</div>', true],
  ['without a box, in a hidden area', '<div hidden><div id="panel" style="display: contents">x</div></div>', false],
  ['inside closed details', '<details><summary>s</summary><p id="panel">x</p></details>', false],
  ['the summary of closed details', '<details><summary id="panel">s</summary></details>', true],
  ['inside that summary', '<details><summary><b id="panel">s</b></summary></details>', true],
])('visibility of an element %s', (_where, markup, visible) => {
  expect(FadeEngine.isVisible(target(markup))).toBe(visible);
});

test('timeouts through one wrapper replace each other', async () => {
  const panel = target();
  const heard: string[] = [];
  FadeEngine.timeout(panel, () => heard.push('first'), 10);
  // The key is the id, panel, in all three calls, but each wrapper keeps its own map, so only the
  // first callback is replaced.
  FadeEngine.timeout(panel, () => heard.push('second'), 10);
  FadeEngine.timeout({ el: panel.el }, () => heard.push('other wrapper'), 10);
  await vi.waitFor(() => expect(heard).toEqual(['second', 'other wrapper']));
  expect(FadeEngine.fadeIn({ el: null }, 10)).toEqual({ el: null });
});
