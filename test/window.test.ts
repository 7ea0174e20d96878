import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { settings } from '#settings';
import { findBrowser } from '../scripts/setup/browser.mjs';
import type { Point, Rectangle } from '../src/main/platform/types.ts';
import { Application, type ApplicationOptions } from './application.ts';
import { display } from './display.ts';
import { workspaceShows } from './steps/workspace.ts';
import { XScreen } from './xScreen.ts';

const SCREEN = { x: 0, y: 0, width: 1600, height: 1000 };
/** A window that fills a monitor exactly would count as fullscreen here and there. */
const FILLED = { ...SCREEN, height: 999 };
const MAGENTA = 0xff00ff;
/** Then the window shows whatever the browser has painted. */
const LONGEST_COVER_MS = 10_000;

const place = (application: Application): Promise<Rectangle> =>
  application.page.evaluate(() => ({ x: screenX, y: screenY, width: innerWidth, height: innerHeight }));

const expectPlace = (application: Application, wanted: Rectangle): Promise<void> =>
  vi.waitFor(async () => expect(await place(application)).toEqual(wanted));

/** As the window manager does when its user moves a window. */
async function placeWindow(application: Application, bounds: Rectangle): Promise<void> {
  const inspector = await application.page.context().newCDPSession(application.page);
  const { windowId } = await inspector.send('Browser.getWindowForTarget');
  const { x: left, y: top, width, height } = bounds;
  await inspector.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
  await expectPlace(application, bounds);
}

const changeMode = (application: Application, isLogin: boolean): Promise<void> =>
  application.page.evaluate((login) => window.resizeWindow?.resizeWindow({ isLogin: login, animate: true }), isLogin);

/** Every width that the page takes on meanwhile. */
async function widthsWhile({ page }: Application, act: () => Promise<unknown>): Promise<number[]> {
  const widths = await page.evaluateHandle(() => {
    const seen: number[] = [];
    addEventListener('resize', () => seen.push(innerWidth));
    return seen;
  });
  await act();
  return widths.jsonValue();
}

async function start(options: ApplicationOptions = {}): Promise<Application> {
  const application = await Application.start({ display, ...options });
  onTestFinished(() => application.stop());
  // By then the page has asked for the size of its sign-in.
  await application.page.locator('auth-container input:visible').first().waitFor();
  return application;
}

function newFolder(): string {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-window-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  return profile;
}

test.runIf(display)('the window opens without a frame in the middle, grows to the workspace and shrinks back', async () => {
  const application = await start();
  const atLogin = { x: 610, y: 250, width: 380, height: 500 };
  await expectPlace(application, atLogin);

  // A computer that is busy just then shows fewer steps, or none.
  await vi.waitFor(
    async () => {
      const widths = await widthsWhile(application, () => changeMode(application, false));
      await expectPlace(application, FILLED);
      if (widths.some((width) => width > 400 && width < 1580)) return;
      await changeMode(application, true);
      throw new Error(`It grows at a stroke: ${widths.join(', ')}`);
    },
    { timeout: 3 * inject('patienceMs') },
  );

  await changeMode(application, true);
  await expectPlace(application, atLogin);
});

test.runIf(display)('a window that comes while its host is held up loses its frame, too', async () => {
  const browser = join(newFolder(), 'browser');
  const holdUp = 'kill -STOP $PPID; (sleep 1; kill -CONT $PPID) &';
  writeFileSync(browser, `#!/bin/sh\n${holdUp}\nexec "${findBrowser()}" "$@"\n`, { mode: 0o755 });
  await expectPlace(await start({ env: { LUMETO_BROWSER: browser } }), { x: 610, y: 250, width: 380, height: 500 });
});

test.runIf(display)('on a display with twice the pixels the sign-in has the size that it needs', async () => {
  const application = await start({ env: { GDK_SCALE: '2' } });
  await expectPlace(application, { x: 210, y: 0, width: 380, height: 500 });
});

test.runIf(display)('the workspace comes back where it was left', async () => {
  const profile = newFolder();
  const moved = { x: 120, y: 80, width: 1100, height: 700 };
  const first = await start({ profile });
  await changeMode(first, false);
  await expectPlace(first, FILLED);
  await placeWindow(first, moved);
  const saved = () => JSON.parse(readFileSync(join(profile, 'window-state.json'), 'utf8'));
  await vi.waitFor(() => expect(saved()).toMatchObject({ mainWindow: { bounds: moved } }));
  await first.stop();

  const second = await start({ profile });
  await changeMode(second, false);
  await expectPlace(second, moved);
});

test.runIf(display)('the workspace comes back onto the screen when its own is gone, and maximised when it was left so', async () => {
  const profile = newFolder();
  const onScreen = { x: 40, y: 40, width: 1100, height: 700 };
  writeFileSync(join(profile, 'window-state.json'), JSON.stringify({ mainWindow: { bounds: { ...onScreen, x: 4000 } } }));
  const toggleMaximised = (application: Application) => application.page.evaluate(() => window.win?.max());
  const first = await start({ profile });
  await changeMode(first, false);
  await expectPlace(first, onScreen);
  await toggleMaximised(first);
  await expectPlace(first, SCREEN);

  const inspector = await first.page.context().newCDPSession(first.page);
  const state = async () => (await inspector.send('Browser.getWindowForTarget')).bounds.windowState;
  await first.page.evaluate(() => window.win?.min());
  await vi.waitFor(async () => expect(await state()).toBe('minimized'));
  await Application.launch({ display, profile }).ended();
  await vi.waitFor(async () => expect(await state()).toBe('maximized'));
  await first.stop();

  const second = await start({ profile });
  await changeMode(second, false);
  await expectPlace(second, SCREEN);
  await toggleMaximised(second);
  await expectPlace(second, onScreen);
});

test.runIf(display)('two pages opened at once get a window each', async () => {
  const { page } = await start();
  await page.evaluate((host) => {
    const terms = `https://${host}/legal/terms-and-conditions`;
    for (const query of ['first', 'second']) void window.externalUrl?.openExternalUrl(`${terms}?${query}`);
  }, settings.websiteHost);
  const shown = (): Promise<string[]> => {
    const [, ...guests] = page.context().pages();
    return Promise.all(guests.map(async (guest) => `${await guest.title()} ${new URL(guest.url()).search}`));
  };
  await vi.waitFor(async () => expect((await shown()).toSorted()).toEqual(['Terms · Lumeto ?first', 'Terms · Lumeto ?second']));
});

test.runIf(display)('the workspace is moved by its top bar and sized by its edges', async () => {
  const application = await Application.start({ display, demo: true });
  onTestFinished(() => application.stop());
  const screen = await XScreen.open(display);
  onTestFinished(() => screen.close());
  // Until then the window is still being brought to the workspace's size.
  await workspaceShows(application.page);
  await expectPlace(application, FILLED);
  await placeWindow(application, { x: 200, y: 100, width: 1000, height: 700 });

  const dragTo = (from: Point, to: Point, wanted: Rectangle) => screen.drag(from, to, () => expectPlace(application, wanted));
  await dragTo({ x: 1199, y: 400 }, { x: 1349, y: 420 }, { x: 200, y: 100, width: 1150, height: 700 });
  await dragTo({ x: 201, y: 101 }, { x: 251, y: 121 }, { x: 250, y: 120, width: 1100, height: 680 });
  // Above the bar's figures, which can be selected. It lets the pointer go a little way before it follows.
  const follows = async () => expect((await place(application)).x).toBeLessThan(200);
  await screen.drag({ x: 700, y: 126 }, { x: 600, y: 76 }, () => vi.waitFor(follows));
  expect(await place(application)).toMatchObject({ width: 1100, height: 680 });
});

// On a busy computer the cover may follow its window too late for once.
test.runIf(display).for<[string, (brightness: number) => boolean]>([
  ['dark', (brightness) => brightness < 0x30],
  ['light', (brightness) => brightness > 0xd0],
])('from the first moment the window is %s, without a flash', { retry: 2 }, async ([theme, isRight], { skip }) => {
  const screen = await XScreen.open(display);
  onTestFinished(() => screen.close());
  await screen.paint(MAGENTA);
  const colours = screen.watchColours({ x: 613, y: 480 });
  const startedAt = Date.now();
  await start({ values: ['--theme', theme] });
  const isCovered = Date.now() - startedAt < LONGEST_COVER_MS;
  await pause(500);
  colours.stop();
  expect(colours.seen.length).toBeGreaterThan(1);
  const wrong = colours.seen.filter((colour) => colour !== MAGENTA && ![colour >> 16, (colour >> 8) & 0xff, colour & 0xff].every(isRight));
  if (!isCovered) skip(wrong.length > 0, 'The window took longer to start than its place is covered.');
  expect(wrong.map((colour) => colour.toString(16))).toEqual([]);
});
