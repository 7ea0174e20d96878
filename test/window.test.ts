import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Rectangle } from '../src/main/platform/types.ts';
import { Application, type ApplicationOptions } from './application.ts';
import { paintScreen, watchColours } from './screenColours.ts';

/** Made by `npm test`: 1600 by 1000, with a window manager. */
const display = process.env.LUMETO_TEST_DISPLAY ?? '';
const SCREEN = { x: 0, y: 0, width: 1600, height: 1000 };
const MAGENTA = 0xff00ff;

const place = (application: Application): Promise<Rectangle> =>
  application.page.evaluate(() => ({ x: screenX, y: screenY, width: innerWidth, height: innerHeight }));

const expectPlace = (application: Application, wanted: Rectangle): Promise<void> =>
  vi.waitFor(async () => expect(await place(application)).toEqual(wanted), { timeout: 5000 });

const changeMode = (application: Application, isLogin: boolean): Promise<void> =>
  application.page.evaluate((login) => window.resizeWindow?.resizeWindow({ isLogin: login, animate: true }), isLogin);

async function start(options: ApplicationOptions = {}): Promise<Application> {
  const application = await Application.start({ display, ...options });
  onTestFinished(() => application.stop());
  // By then the page has asked for the size of its sign-in.
  await application.page.locator('auth-container input:visible').first().waitFor();
  return application;
}

function newProfile(): string {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-window-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  return profile;
}

test.runIf(display)('The window opens without a frame in the middle, grows to the workspace and shrinks back', async () => {
  const application = await start();
  const atLogin = { x: 610, y: 250, width: 380, height: 500 };
  await expectPlace(application, atLogin);

  const widths: number[] = [];
  const watching = setInterval(() => void place(application).then(({ width }) => widths.push(width), () => {}), 20);
  await changeMode(application, false);
  clearInterval(watching);
  await expectPlace(application, SCREEN);
  expect(widths.filter((width) => width > 400 && width < 1580).length, 'It grows step by step').toBeGreaterThan(2);

  await changeMode(application, true);
  await expectPlace(application, atLogin);
});

test.runIf(display)('The workspace comes back where it was left', async () => {
  const profile = newProfile();
  const moved = { x: 120, y: 80, width: 1100, height: 700 };
  const first = await start({ profile });
  await changeMode(first, false);
  await expectPlace(first, SCREEN);
  const inspector = await first.page.context().newCDPSession(first.page);
  const { windowId } = await inspector.send('Browser.getWindowForTarget');
  const { x: left, y: top, width, height } = moved;
  await inspector.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
  await expectPlace(first, moved);
  await pause(600);
  await first.stop();

  const second = await start({ profile });
  await changeMode(second, false);
  await expectPlace(second, moved);
});

test.runIf(display).each([
  ['dark', (brightness: number) => brightness < 0x30],
  ['light', (brightness: number) => brightness > 0xd0],
])('From the first moment the window is %s, without a flash', async (theme, isRight) => {
  await paintScreen(display, MAGENTA);
  const colours = await watchColours(display, { x: 613, y: 480 });
  await start({ values: ['--theme', theme] });
  await pause(500);
  colours.stop();
  expect(colours.seen.length).toBeGreaterThan(1);
  const wrong = colours.seen.filter((colour) => colour !== MAGENTA && ![colour >> 16, (colour >> 8) & 0xff, colour & 0xff].every(isRight));
  expect(wrong.map((colour) => colour.toString(16))).toEqual([]);
});
