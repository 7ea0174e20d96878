import { writeFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from './page.ts';

const LOOK_MS = 250;
const LOOKS_AT_REST = 6;
const LONGEST_MS = 60_000;
/** A blinking caret or a drifting background would never come to rest. */
const HOLD_STILL = `{
  if (!document.adoptedStyleSheets.some((sheet) => sheet.holdsStill)) {
    const sheet = Object.assign(new CSSStyleSheet(), { holdsStill: true });
    sheet.replaceSync('* { caret-color: transparent !important }');
    document.adoptedStyleSheets.push(sheet);
  }
  for (const animation of document.getAnimations()) {
    if (animation.effect?.getComputedTiming().iterations === Infinity) animation.pause();
  }
}`;

/** Waits until the page has looked the same for a while, and writes what it looks like. */
export async function photograph(page: Page, file: string): Promise<void> {
  await new Promise<void>((resolve) => page.once('loaded', () => resolve()));
  const end = Date.now() + LONGEST_MS;
  let picture = '';
  let looks = 0;
  for (; looks < LOOKS_AT_REST && Date.now() < end; await pause(LOOK_MS)) {
    await page.ask('Runtime.evaluate', { expression: HOLD_STILL });
    const { data } = await page.ask<{ data: string }>('Page.captureScreenshot', { format: 'png' });
    looks = data === picture && !(await isEmpty(page)) ? looks + 1 : 0;
    picture = data;
  }
  if (looks < LOOKS_AT_REST) console.warn('The page has not come to rest: the picture shows it as it was after a minute.');
  await writeFile(file, Buffer.from(picture, 'base64'));
  console.log(`The picture is in ${file}`);
}

/** Nothing to read or to press yet: the workspace is still on its way. */
async function isEmpty(page: Page): Promise<boolean> {
  const expression = `![...document.querySelectorAll('button, canvas, img, input')].some((element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true }))`;
  const { result } = await page.ask<{ result: { value?: boolean } }>('Runtime.evaluate', { expression });
  return result.value ?? true;
}
