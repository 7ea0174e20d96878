import { beforeEach, expect, test } from 'vitest';
import { initialiseAppearance } from './appearance.ts';
import { configureTrustedRenderer, setTrustedRendererWindow } from './security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from './testing/fakePlatform.ts';
import { memoryStore } from './testing/memoryStore.ts';

let platform: FakePlatform;
let window: FakeWindow;

const open = (stored?: unknown) => {
  const store = memoryStore({ appearance: stored });
  initialiseAppearance(platform, store).attachAppearanceWindow(window);
  return store.values;
};

beforeEach(() => {
  platform = new FakePlatform();
  window = new FakeWindow();
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
});

test('takes a stored value that it does not know for dark, and leaves it stored', async () => {
  const values = open('blue');
  expect(await platform.bridge.invoke(window, 'appearance:get')).toEqual({ preference: 'dark', theme: 'dark' });
  expect(values.appearance).toBe('blue');
});

test('stores a choice and answers with the theme it gives', async () => {
  const values = open('system');
  expect(await platform.bridge.invoke(window, 'appearance:set', 'dark')).toEqual({ preference: 'dark', theme: 'dark' });
  expect([values.appearance, window.backgroundColour]).toEqual(['dark', '#000000']);
  await expect(platform.bridge.invoke(window, 'appearance:set', 'Dark')).rejects.toThrow('Appearance must be light, dark or system');
  expect(values.appearance).toBe('dark');
});

test('follows the system, and tells every page that loads', async () => {
  open('system');
  platform.theme.isSystemDark = true;
  platform.theme.emit('updated');
  const state = { preference: 'system', theme: 'dark' };
  expect([window.backgroundColour, window.page.sent]).toEqual(['#000000', [['appearance:changed', state]]]);
  await window.page.load('lumeto://app');
  expect(window.page.sent).toHaveLength(2);
  window.close();
  platform.theme.emit('updated');
  expect(window.page.sent).toHaveLength(2);
});
