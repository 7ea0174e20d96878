/*
 * Checks spell checking in the running application by looking at its picture: words are typed into
 * a textarea laid over the page, and a screenshot tells which lines have red in them. The test
 * starts the application twice on one profile folder, so a word kept in the first run must still
 * be known in the second. Each start replaces the shared application and page, which the helpers
 * read when they are called.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, inject, test, vi } from 'vitest';
import { Application } from './application.ts';

const profile = mkdtempSync(join(tmpdir(), 'lumeto-spelling-'));
const LINE_HEIGHT = 30;

let application: Application;
let page: Page;

async function start(): Promise<void> {
  application = await Application.start({ demo: true, profile });
  ({ page } = application);
  await page.waitForSelector('#transactionContent > .rowContainer');
}

afterEach(async () => {
  await application.stop();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

/** Into a field for notes, a word a line. */
async function write(words: string[]): Promise<void> {
  await page.evaluate((lineHeight) => {
    document.querySelector('#notes')?.remove();
    const notes = document.createElement('textarea');
    notes.id = 'notes';
    notes.style.cssText = `position: fixed; inset: 100px auto auto 100px; width: 300px; height: 500px; z-index: 50; padding: 0; border: 0;
      background: white; color: black; font: 20px/${lineHeight}px sans-serif`;
    document.body.append(notes);
  }, LINE_HEIGHT);
  await page.click('#notes');
  await page.keyboard.type(words.map((word) => `${word}\n`).join(''));
}

const written = () => page.locator('#notes').inputValue();

/** The browser opens its dictionary at the first words, and may leave those alone. */
async function expectUnderlined(words: string[], marked: string[]): Promise<void> {
  const check = async (): Promise<void> => {
    await write(words);
    // A failed look ends after a third of the patience, and then the outer wait types the words
    // afresh into a new field.
    await vi.waitFor(async () => expect(await underlined()).toEqual(marked), { timeout: inject('patienceMs') / 3, interval: 200 });
  };
  await vi.waitFor(check, { timeout: 6 * inject('patienceMs') });
}

/** The words that have something red below them. */
async function underlined(): Promise<string[]> {
  const picture = (await page.locator('#notes').screenshot()).toString('base64');
  const lines = await page.evaluate(
    async ({ picture, lineHeight }) => {
      const bytes = Uint8Array.from(atob(picture), (character) => character.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes]));
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
      context.drawImage(bitmap, 0, 0);
      const isMarked = (line: number): boolean => {
        const { data } = context.getImageData(0, line * lineHeight, bitmap.width, lineHeight);
        // Pixels come as four bytes, red first and green next. Pure red passes with 255 > 0 + 100,
        // while white (255 > 355) and black (0 > 100) don't.
        return data.some((red, at) => at % 4 === 0 && red > data[at + 1]! + 100);
      };
      return Array.from({ length: Math.floor(bitmap.height / lineHeight) }, (_each, line) => isMarked(line));
    },
    { picture, lineHeight: LINE_HEIGHT },
  );
  // Line numbers of the text and of the picture agree only while no word is wide enough to wrap.
  return (await written()).split('\n').filter((_word, line) => lines[line]);
}

async function openMenu(line: number): Promise<string[]> {
  await page.locator('#notes').click({ button: 'right', position: { x: 20, y: (line + 0.5) * LINE_HEIGHT } });
  await page.waitForSelector('#customContextMenu.isOpen');
  return page.locator('.customContextMenuSuggestion').allInnerTexts();
}

test('a misspelled word is underlined, put right from the menu, or kept for good', async () => {
  await start();
  const words = ['recieve', 'Zorbly', 'colour', 'color', "Tesco's", 'HMRC', 'abc123', 'www.exampel.com', 'zorb@exampel.com', 'end'];
  await expectUnderlined(words, ['recieve', 'Zorbly', 'color']);

  expect((await openMenu(0))[0]).toContain('receive');
  await page.locator('.customContextMenuSuggestion').first().click();
  await vi.waitFor(async () => expect(await written()).toMatch(/^receive\nZorbly\n/));
  // The correction has to be a step that the field can undo, not a value set from outside.
  await page.keyboard.press('Control+z');
  await vi.waitFor(async () => expect(await written()).toMatch(/^recieve\nZorbly\n/));

  await openMenu(1);
  await page.click('#customContextMenuAddToDictionary');
  await vi.waitFor(async () => expect(await underlined()).toEqual(['recieve', 'color']), { interval: 200 });

  await application.stop();
  await start();
  // The kept word covers its possessive and its capitals as well, but not a near miss, for which
  // it now serves as a suggestion.
  await expectUnderlined(['Zorbly', "Zorbly's", 'ZORBLY', 'Zorbli', 'end'], ['Zorbli']);
  expect((await openMenu(3))[0]).toContain('Zorbly');
});
