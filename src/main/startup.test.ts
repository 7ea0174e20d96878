import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startLumeto } from './startup.ts';
import { FakePage, FakePlatform } from './testing/fakePlatform.ts';

vi.mock('./apiServer/apiServer.ts', () => ({ startApiServer: async () => null }));

let platform: FakePlatform;

beforeEach(() => {
  platform = new FakePlatform();
  platform.appPath = platform.userDataPath = mkdtempSync(join(tmpdir(), 'lumeto-start-'));
  writeFileSync(join(platform.appPath, 'bridge.js'), '');
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(platform.appPath, { recursive: true });
});

it('offers every channel before the workspace loads, in a small window of its theme', async () => {
  const load = vi.spyOn(FakePage.prototype, 'load').mockImplementation(async () => {
    const [window] = platform.openWindows;
    expect(await platform.bridge.invoke(window, 'app:get-version')).toBe('1.2.3');
    expect(await platform.bridge.invoke(window, 'review:take-pending')).toBe(true);
    expect(await platform.bridge.invoke(window, 'win:max')).toBe(false);
  });
  await startLumeto(platform, ['lumeto://settings/review']);
  expect(load).toHaveBeenCalledWith('lumeto://app');
  expect(platform.openWindows[0]).toMatchObject({ bounds: { width: 380, height: 500 }, resizable: false, backgroundColour: '#000000' });
});

it('tells the page of sleep, and quits with its window', async () => {
  await startLumeto(platform, []);
  const [window] = platform.openWindows;
  platform.emit('resume');
  expect([window.page.reloads, window.page.sent.at(-1)]).toEqual([0, ['computer:woken']]);
  window.close();
  expect(platform.exitCodes).toEqual([0]);
  await expect(platform.bridge.invoke(window, 'app:get-version')).rejects.toThrow('IPC request was rejected.');
});

it('leaves the first instance alone when it is the second', async () => {
  platform.isFirstInstance = false;
  await startLumeto(platform, []);
  expect([platform.exitCodes, platform.openWindows]).toEqual([[0], []]);
});

it('ends with a failure code when it fails before there is a window', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  rmSync(join(platform.appPath, 'bridge.js'));
  await startLumeto(platform, []);
  expect(log).toHaveBeenCalledWith('Failed to initialize app:', expect.objectContaining({ code: 'ENOENT' }));
  expect(platform.exitCodes).toEqual([1]);
});

it('says what to do about a data folder that it may not write to', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const path = join(platform.userDataPath, 'instance.lock');
  platform.requestSingleInstance = async () => {
    throw Object.assign(new Error(`EACCES: permission denied, mkdir '${path}'`), { code: 'EACCES', path });
  };
  await startLumeto(platform, []);
  expect(platform.failures).toEqual([`Lumeto may not write to ${platform.userDataPath}: allow your user to, and Lumeto can go on.`]);
});

it('keeps its window when only the workspace fails to load', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(FakePage.prototype, 'load').mockRejectedValue(new Error('No connection'));
  await startLumeto(platform, []);
  expect(platform.exitCodes).toEqual([]);
});
