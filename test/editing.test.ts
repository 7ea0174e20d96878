/*
 * Checks cutting, copying, pasting, undoing and redoing in the running application, by its context
 * menu and by keys, and that the page is spared the browser's other shortcuts. The tests share one
 * application and one search field, which the first two empty or fill before they use it. The last
 * exchanges text with a second browser and needs a real display for it.
 */
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { findBrowser } from '../scripts/setup/browser.mjs';
import { Application } from './application.ts';
import { display } from './display.ts';
import { ledgerShows } from './steps/workspace.ts';

let application: Application;
let page: Page;

/**
 * A function, because the page is not there until beforeAll has run.
 */
const searched = () => page.locator('#searchSpending');
/**
 * Retried, since an edit may reach the field a moment after the click or key that asked for it.
 */
const expectSearch = (text: string) => vi.waitFor(async () => expect(await searched().inputValue()).toBe(text));

/** Right-clicks a field and takes an item of the menu that opens. */
async function choose(item: string, field = searched()): Promise<void> {
  await field.click({ button: 'right' });
  await page.locator('#customContextMenu.isOpen').getByText(item, { exact: true }).click();
}

beforeAll(async () => {
  // An empty display starts the application without a window, so the other tests run there as
  // well.
  application = await Application.start({ demo: true, display });
  ({ page } = application);
  await ledgerShows(page);
  await page.click('#toolbarSearchToggle');
  await page.waitForSelector('#searchSpending:focus');
});

afterAll(() => application.stop());

test('text is cut, pasted and undone by the menu under the pointer', async () => {
  await searched().fill('netflix');
  await choose('Select All');
  await choose('Cut');
  await expectSearch('');
  await choose('Paste');
  // The second paste leaves two separate steps in the history, of which the undo below must take
  // back just one.
  await choose('Paste');
  await expectSearch('netflixnetflix');
  await choose('Undo');
  await expectSearch('netflix');
  await choose('Redo');
  await expectSearch('netflixnetflix');
});

test('the same by keys, of which the page hears nothing', async () => {
  await searched().fill('');
  await page.evaluate(() => {
    const heard: string[] = [];
    // Kept on the window so that a later evaluate can read the same list.
    Object.assign(window, { heard });
    // Capturing at the window hears a key before the elements inside can stop it. Keys and
    // shortcut actions go into one list, which shows their order too.
    addEventListener('keydown', ({ key }) => heard.push(key), { capture: true });
    window.appShortcuts!.onAction((action) => heard.push(action));
  });
  await page.keyboard.type('tesco');
  // Select, cut and paste give 'tesco' again. With Shift it is selected and copied, End moves the
  // caret behind it, and pasting gives 'tescotesco' before the 1 is typed.
  for (const keys of ['Control+a', 'Control+x', 'Control+v', 'Control+Shift+A', 'Control+Shift+C', 'End', 'Control+Shift+V', '1'])
    await page.keyboard.press(keys);
  await expectSearch('tescotesco1');
  await page.keyboard.press('Control+z');
  await expectSearch('tescotesco');
  await page.keyboard.press('Control+Shift+Z');
  await expectSearch('tescotesco1');
  await page.keyboard.press('Control+r');
  const heard = () => page.evaluate(() => (window as unknown as { heard: string[] }).heard.filter((key) => !/^(Control|Shift)$/.test(key)));
  // The letters of the editing shortcuts are missing, so the page never heard them. Control+r
  // arrives as an action; had it reloaded the page, the list would be gone.
  await vi.waitFor(async () => expect(await heard()).toEqual([...'tesco', 'End', '1', 'restEasyEntry']));
});

test('the browser has no part in other keys, but for those that move the caret', async () => {
  // A handle to the living array, read at the end when the keys have been pressed.
  const left = await page.evaluateHandle(() => {
    const keys: string[] = [];
    // Listening while the event bubbles up, it runs after handlers deeper in the page and sees
    // whether they have prevented the default.
    addEventListener('keydown', ({ key, defaultPrevented }) => void (defaultPrevented || keys.push(key)));
    return keys;
  });
  for (const keys of ['F5', 'Shift+Escape', 'Control+w', 'Control+Shift+T', 'Control+Shift+Delete', 'Control+Shift+Y'])
    await page.keyboard.press(keys);
  // The keys for the caret need a text field in focus, so the search is brought back first.
  await page.click('#toolbarSearchToggle');
  await page.waitForSelector('#searchSpending:focus');
  for (const keys of ['Control+ArrowLeft', 'Control+Shift+End', 'Control+y']) await page.keyboard.press(keys);
  // None of the first six combinations is left to the browser. The modifiers are filtered out, as
  // pressing them sends events of their own.
  expect((await left.jsonValue()).filter((key) => key !== 'Control' && key !== 'Shift')).toEqual(['ArrowLeft', 'End', 'y']);
});

test.runIf(display)('what is copied reaches other programs, and what they copy comes in', async () => {
  // On the same display as the application, and with a window, so that both use one clipboard.
  const browser = await chromium.launch({ executablePath: findBrowser(), headless: false, env: { ...process.env, DISPLAY: display } });
  onTestFinished(() => browser.close());
  const other = await browser.newPage();
  await other.setContent('<textarea autofocus></textarea>');
  const pasteElsewhere = async () => {
    // Emptied at every try, or the text of an earlier one would be counted in; filling also puts
    // the focus there for the paste.
    await other.locator('textarea').fill('');
    await other.keyboard.press('Control+v');
    return other.locator('textarea').inputValue();
  };

  // Adds three kinds of text to copy from: a form field, editable rich text and plain text.
  await page.evaluate(() => {
    const fields = '<textarea>two\nlines</textarea><p contenteditable>a <b>note</b></p><p>plain text</p>';
    document.querySelector('#transactionContent')!.insertAdjacentHTML('beforebegin', `<div id="fields">${fields}</div>`);
  });
  for (const [field, text] of Object.entries({ textarea: 'two\nlines', '[contenteditable]': 'a note', 'p:last-child': 'plain text' })) {
    await page.locator(`#fields ${field}`).click({ clickCount: 3 });
    // A triple click takes in just one of the two lines of the textarea, so all of it is selected
    // by keys.
    if (field === 'textarea') await page.keyboard.press('Control+a');
    await page.keyboard.press('Control+c');
    // Copying may take a moment, so the paste is repeated until the text fits. Trailing line
    // breaks that come with a paragraph are trimmed.
    await vi.waitFor(async () => expect((await pasteElsewhere()).trimEnd()).toBe(text));
  }

  await other.locator('textarea').fill('from afar');
  await other.keyboard.press('Control+a');
  await other.keyboard.press('Control+c');
  const textarea = page.locator('#fields textarea');
  await textarea.fill('');
  // The other direction goes through the context menu, opened on this field instead of the search.
  await choose('Paste', textarea);
  await vi.waitFor(async () => expect(await textarea.inputValue()).toBe('from afar'));
});
