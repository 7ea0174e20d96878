import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ListRevealAnimation } from './listRevealAnimation';

let animation: ListRevealAnimation;

beforeEach(() => {
  document.documentElement.dataset.theme = 'dark';
  const rows = Array.from({ length: 10 }, () => '<div class="rowContainer" style="height: 40px">a</div>').join('');
  document.body.innerHTML = `<div id="transactionTable"><div id="transactionListScroll" style="height: 100px; width: 100px; overflow: auto">
    <div id="transactionContent">${rows}</div></div></div>`;
  document.body.style.cssText = 'visibility: visible; opacity: 1';
});
afterEach(() => animation.destroy());

const content = () => document.getElementById('transactionContent')!;
const opacities = () => [...content().children].map((row) => Number(getComputedStyle(row).opacity));
const isStill = () => document.getAnimations().length === 0 && opacities().every((opacity) => opacity === 1);

test('rows in view fade away, and the new ones come in; the same query doesn’t move twice', async () => {
  animation = new ListRevealAnimation();
  const first = animation.begin({ months: [3, 1], filter: 'none' });
  expect(await animation.exit(first)).toBe(true);
  expect(opacities()).toEqual([0, 0, 0, 1, 1, 1, 1, 1, 1, 1]);
  animation.reveal(first);
  expect(opacities().slice(0, 3)).toEqual([0, 0, 0]);
  await vi.waitFor(() => expect(isStill()).toBe(true));

  expect(animation.begin({ filter: 'none', months: [1, 3] }).animate).toBe(false);
  animation.invalidate();
  expect(animation.begin({ filter: 'none', months: [1, 3] }).animate).toBe(true);
});

test('a load that is overtaken must not draw, and leaves the rows as they were', async () => {
  animation = new ListRevealAnimation();
  const leaving = animation.exit(animation.begin({ months: [1] }));
  const newer = animation.begin({ months: [2] });
  expect(await leaving).toBe(false);
  expect(isStill()).toBe(true);
  animation.cancel(newer);
  expect(isStill()).toBe(true);
});

test('scrolling ends the fading at once', async () => {
  animation = new ListRevealAnimation();
  const context = animation.begin({ months: [1] });
  animation.reveal(context);
  const scroller = document.getElementById('transactionListScroll')!;
  const hasScrolled = new Promise((resolve) => scroller.addEventListener('scroll', resolve, { once: true }));
  scroller.scrollTop = 50;
  await hasScrolled;
  expect(isStill()).toBe(true);
});

test.each([
  ['drawn', (context: ReturnType<ListRevealAnimation['begin']>) => animation.reveal(context)],
  ['refused', (context: ReturnType<ListRevealAnimation['begin']>) => animation.cancel(context)],
])('the first list shows with the workspace, once it was %s', async (_outcome, end) => {
  animation = new ListRevealAnimation({ deferInitialReveal: true });
  end(animation.begin({ months: [1] }));
  expect(getComputedStyle(content()).opacity).toBe('0');
  animation.releaseInitialReveal();
  expect(getComputedStyle(content()).opacity).toBe('1');
  await vi.waitFor(() => expect(isStill()).toBe(true));
});
