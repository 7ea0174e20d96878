import { beforeEach, expect, test } from 'vitest';
import type { ChosenItem, ClaimedKey } from '../platform/types.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import type { MainWindow } from '../windows/mainWindow.ts';
import { configureApplicationMenu } from './applicationMenu.ts';
import { enableEditShortcuts, enableReloadShortcut } from './editKeys.ts';

let platform: FakePlatform;
let window: FakeWindow;
let mainWindow: MainWindow;

beforeEach(async () => {
  platform = new FakePlatform();
  window = await platform.createWindow({ width: 380, height: 500, backgroundColour: '#000000' });
  mainWindow = { current: window, refreshLumeto: () => window.page.reload() } as unknown as MainWindow;
});

const itemNamed = (label: string): ChosenItem | undefined =>
  platform.menus?.flatMap(({ items }) => items).find((item): item is ChosenItem => typeof item === 'object' && item.label === label);

test.each([
  ['darwin', true, 'Lumeto Menu Edit Window'],
  ['darwin', false, 'Lumeto Menu Edit Window Developer'],
  ['linux', false, 'Edit Developer'],
  ['win32', true, undefined],
] as const)('%s, installed %s: the menu bar holds %s', (system, isPackaged, labels) => {
  platform.isPackaged = isPackaged;
  configureApplicationMenu(platform, mainWindow, system);
  expect(platform.menus?.map(({ label }) => label).join(' ')).toBe(labels);
});

test('brings the window forward before the workspace hears what was chosen', () => {
  configureApplicationMenu(platform, mainWindow, 'darwin');
  Object.assign(window, { minimised: true, visible: false, focused: false });
  itemNamed('Bug Report')?.choose();
  expect(window).toMatchObject({ minimised: false, visible: true, focused: true });
  expect(window.page.sent).toEqual([['app-menu:toolbar-action', 'bugReport']]);
  expect(itemNamed('Documentation')?.isUnclaimed, 'the workspace needs these keys itself').toBe(true);
});

test('claims the edit keys of the system, and R for the reserve instead of a reload', () => {
  enableEditShortcuts(window, 'darwin');
  enableReloadShortcut(window, () => mainWindow.refreshLumeto());
  const press = (keys: string): ClaimedKey['press'] | undefined => window.page.claimedKeys.find((key) => key.keys === keys)?.press;
  const run = (keys: string): void => (press(keys) as () => void)();
  expect(['Command+Z', 'Command+Shift+Z', 'Command+Shift+V', 'Control+C', 'Command+Y'].map(press)).toEqual([
    'undo',
    'redo',
    'paste',
    undefined,
    undefined,
  ]);
  run('Command+KeyR');
  expect([window.page.sent, window.page.reloads]).toEqual([[['app-shortcut:action', 'restEasyEntry']], 0]);
  run('Alt+Shift+R');
  expect(window.page.reloads).toBe(1);
});
