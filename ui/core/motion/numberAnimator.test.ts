/*
 * Checks the two ways of changing a figure, counting through numbers and rolling digits, on one
 * paragraph that starts each test at £1,000.00. Tests that look at the numbers on the way use fake
 * frames, while the rolls run on real ones. The vi.waitFor calls also move the fake clock on at
 * each try, and without them a faked animation would stand still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NumberRoll } from './numberRoll';
import { NumberTween } from './numberTween';

const someFrames = async () => {
  // The resolve function itself is the frame callback, so each round lasts one frame.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
};
const money = { decimals: 2, grouped: true, prefix: '£' };
const ease = { easing: 'linear', duration: 200 } as const;
let el: HTMLElement;

/** Time passes in even frames then, however long the browser takes for one. */
const useEvenFrames = () => vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] });

beforeEach(() => {
  document.body.innerHTML = '<p id="figure">£1,000.00</p>';
  el = document.getElementById('figure')!;
});
afterEach(() => {
  vi.useRealTimers();
  document.body.innerHTML = '';
});

/** Every text that the element shows on its way to the last one. */
async function watch(last: string): Promise<string[]> {
  const texts: string[] = [];
  const observer = new MutationObserver(() => texts.push(el.textContent!));
  // Text can change by a new node or within the old one, so both kinds of change are observed.
  observer.observe(el, { childList: true, characterData: true, subtree: true });
  await vi.waitFor(() => expect(texts.at(-1)).toBe(last));
  observer.disconnect();
  return texts;
}

test('a figure counts up to its new value', async () => {
  useEvenFrames();
  NumberTween.animate('#figure', 1234.5, { ...money, ...ease, duration: 800 });
  const texts = await watch('£1,234.50');
  const values = texts.map((text) => Number(text.replace(/[£,]/g, '')));
  // More than one text means that the figure didn't jump straight to its goal.
  expect(values.length).toBeGreaterThan(1);
  expect(values).toEqual(values.toSorted((a, b) => a - b));
});

test('a second change takes over from the number shown', async () => {
  useEvenFrames();
  const shown = () => Number(el.textContent!.replace(/[£,]/g, ''));
  NumberTween.animate(el, 2000, { ...money, ...ease, duration: 3000 });
  await vi.waitFor(() => expect(shown()).toBeGreaterThan(1000));
  // With false the figure stays at the number it shows; the call without it, further down, goes to
  // the goal.
  NumberTween.stop(el, false);
  const middle = shown();
  expect(middle).toBeLessThan(2000);
  NumberTween.animate(el, 0, { ...money, ...ease, duration: 3000 });
  await vi.waitFor(() => expect(shown()).toBeLessThan(middle));
  // Below the middle but above 0: the second run started from the number shown and is still on its
  // way.
  expect(shown()).toBeGreaterThan(0);
  NumberTween.stop('#figure');
  expect(el.textContent).toBe('£0.00');
});

// Nothing is awaited after the call, so each case has to reach the final text synchronously.
test.each([
  ['without a duration', () => {}, { duration: 0 }],
  ['in a hidden element', () => (el.style.display = 'none'), {}],
  ['from a dash', () => (el.textContent = '–'), {}],
])('%s the final text is there at once', (_what, prepare, options) => {
  prepare();
  NumberTween.animate(el, 2000, { ...money, ...options });
  expect(el.textContent).toBe('£2,000.00');
});

test('what is not a number is shown as text, and a missing element is no error', () => {
  NumberTween.animate(el, 'n/a');
  expect(el.textContent).toBe('n/a');
  NumberTween.animate('#nowhere', 5);
  NumberTween.animate(null, 5);
});

test('an observed figure moves when someone else writes it, until it is let go', async () => {
  useEvenFrames();
  const stop = NumberTween.observe([el], ease);
  el.textContent = '£1,500.00';
  // Watching begins after the write above, so the old £1,000.00 among the texts shows that the
  // figure was set back before it moved.
  const texts = await watch('£1,500.00');
  expect(texts).toContain('£1,000.00');
  expect(texts.length).toBeGreaterThan(2);
  stop();
  // Under the fake clock the frames awaited below would not come.
  vi.useRealTimers();
  el.textContent = '£9.00';
  // Three frames are usually far less than the 200 ms of a run, so a figure still observed would
  // be caught on its way.
  await someFrames();
  expect(el.textContent).toBe('£9.00');
});

test('digits that change roll, the others stand still, and plain text remains', async () => {
  NumberRoll.animate(el, 1050.01, { ...money, ...ease });
  // From 1,000.00 to 1,050.01 two digits differ, 0 to 5 and 0 to 1, and only the strips of
  // changing digits carry this transform.
  expect(el.querySelectorAll('[style*="translate3d"]')).toHaveLength(2);
  const { width } = el.firstElementChild!.getBoundingClientRect();
  await vi.waitFor(() => expect(el.innerHTML).toBe('£1,050.01'));
  const range = document.createRange();
  range.selectNodeContents(el);
  // The plain text has to be as wide as the roll, to within half a pixel, or the figure would
  // twitch at the end.
  expect(range.getBoundingClientRect().width).toBeCloseTo(width, 0);
});

test('the same goal again leaves the roll running; without digits to change there is none', async () => {
  NumberRoll.animate(el, 1050, { ...money, ...ease });
  const roll = el.firstElementChild;
  NumberRoll.animate(el, 1050, { ...money, ...ease });
  // The same node, not just an equal one: a restart would have built a new roll.
  expect(el.firstElementChild).toBe(roll);
  NumberRoll.stop(el);
  // The figure now stands at £1,050.00. Aligned from the right its six digits match those of
  // 31,050.00, and the leading 3 has no counterpart to roll from, so the text is written at once.
  NumberRoll.animate(el, 31_050, { ...money, ...ease });
  expect(el.innerHTML).toBe('£31,050.00');
});

test('a roll waits for its face, and only the newest request goes ahead', async () => {
  let load = () => {};
  el.style.fontVariantNumeric = 'tabular-nums';
  vi.spyOn(document.fonts, 'check').mockReturnValue(false);
  // The promise is made once, here, and load is replaced with the function that resolves it, so
  // the test decides when the face arrives.
  vi.spyOn(document.fonts, 'load').mockReturnValue(new Promise((done) => (load = () => done([]))));
  NumberRoll.animate(el, 1001, { ...money, ...ease });
  NumberRoll.animate(el, 1002, { ...money, duration: 2000 });
  await someFrames();
  // The wait for a face ends by itself only after 700 ms, so after three frames the old text
  // should still stand.
  expect(el.innerHTML).toBe('£1,000.00');
  load();
  await vi.waitFor(() => expect(el.querySelector('span')).not.toBeNull(), { interval: 10 });
  NumberRoll.stop(el);
  // The goal of the second request; the first, 1,001, must not come through.
  expect(el.innerHTML).toBe('£1,002.00');
  vi.restoreAllMocks();
});
