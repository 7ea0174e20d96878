/*
 * Plays both ends of the context menu: it emits the page's event, then invokes the actions as the
 * workspace would. The fake window records what was sent to the page and which edits were ordered,
 * and the tests compare those records. Time is faked, so the half minute for corrections can be
 * stepped through exactly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ContextMenuRequest } from '../platform/types.ts';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { ContextMenu } from './contextMenu.ts';

/**
 * The word comes with spaces to be trimmed. Of the four suggestions two survive: the blank one and
 * the one of 81 characters are dropped.
 */
const misspelling = { x: 40, y: 20, isEditable: true, misspelledWord: ' budgit ', suggestions: ['budget', ' ', 'x'.repeat(81), 'budges'] };

let platform: FakePlatform;
let window: FakeWindow;
let reloads: number;

beforeEach(async () => {
  platform = new FakePlatform();
  window = await platform.createWindow({ width: 380, height: 500, backgroundColour: '#000000' });
  reloads = 0;
  configureTrustedRenderer({ isPackaged: true });
  // Requests are accepted from the trusted window, so it has to be the same one that act and
  // correct invoke from.
  setTrustedRendererWindow(window);
  const menu = new ContextMenu(platform, () => (reloads += 1));
  menu.enableContextMenuMetadata(window);
  menu.registerContextMenuActions();
  vi.useFakeTimers();
  // Vitest runs a function returned by beforeEach as clean-up after the test.
  return () => vi.useRealTimers();
});

const openMenu = (request: Partial<ContextMenuRequest> = {}) => window.page.emit('context-menu', { ...misspelling, ...request });
const act = (action: unknown) => platform.bridge.invoke(window, 'context-menu:action', action);
const correct = (payload: unknown) => platform.bridge.invoke(window, 'context-menu:spelling-action', payload);

test('tells the workspace where a menu is wanted, and of words only where they can be corrected', () => {
  openMenu();
  // Same word, but in text that can't be edited, so no spelling is sent along.
  openMenu({ isEditable: false });
  const spelling = { misspelledWord: 'budgit', suggestions: ['budget', 'budges'] };
  expect(window.page.sent).toEqual([
    ['context-menu:open', { isEditable: true, spelling, x: 40, y: 20 }],
    ['context-menu:open', { isEditable: false, spelling: null, x: 40, y: 20 }],
  ]);
});

test('edits in the page that asked, and reloads the workspace', async () => {
  expect([await act('cut'), await act('reload')]).toEqual([true, true]);
  // The reload goes to the callback and leaves no order with the page.
  expect([window.page.orders, reloads]).toEqual([['cut'], 1]);
  await expect(act('print')).rejects.toThrow('Unsupported context menu action.');
});

test('corrects the word of the last menu, for half a minute', async () => {
  openMenu();
  // Exactly 30,000 milliseconds still count; the one added further down ends it.
  vi.advanceTimersByTime(30_000);
  expect(await correct({ action: 'replace', suggestion: ' budget ' })).toBe(true);
  expect(await correct({ action: 'replace', suggestion: 'x'.repeat(81) })).toBe(true);
  expect(await correct({ action: 'addToDictionary', suggestion: 'budget' })).toBe(true);
  // The suggestion of 81 characters was answered with true as well, yet only one replacement was
  // ordered. The dictionary got the menu's own word, not the suggestion in the payload.
  expect([window.page.orders, platform.spellChecker.ownWords]).toEqual([['replace budget'], ['budgit']]);
  vi.advanceTimersByTime(1);
  expect(await correct({ action: 'replace', suggestion: 'budget' })).toBe(false);
  openMenu();
  // A later menu without a misspelled word wipes the earlier one, though that is still fresh.
  openMenu({ misspelledWord: '' });
  expect(await correct({ action: 'addToDictionary' })).toBe(false);
});

test.each([
  [null, 'Unsupported spelling action payload.'],
  [['replace'], 'Unsupported spelling action payload.'],
  [{ action: 'forget' }, 'Unsupported spelling action.'],
])('refuses the spelling action %j', async (payload, message) => {
  openMenu();
  await expect(correct(payload)).rejects.toThrow(message);
});
