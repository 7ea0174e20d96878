import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Application } from './application.ts';

const display = process.env.LUMETO_TEST_DISPLAY;
/** In the middle of the tests' screen of 1600 by 1000. */
const LOGIN_WINDOW = [610, 250, 380, 500];

function profileWithPlace(x: number, y: number, width: number, height: number): string {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-window-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  writeFileSync(join(profile, 'window-state.json'), JSON.stringify({ mainWindow: { bounds: { x, y, width, height } } }));
  return profile;
}

async function open(profile: string) {
  const application = await Application.start({ display, profile });
  onTestFinished(() => application.stop());
  const { page } = application;
  // Until its sign-in stands, the page itself asks for the login window.
  await page.waitForSelector('auth-container .isActive .input', { state: 'visible' });
  return {
    application,
    resize: (options: { animate: boolean; isLogin?: boolean }) => page.evaluate((wanted) => window.resizeWindow?.resizeWindow(wanted), options),
    toggleMaximised: () => page.evaluate(() => window.win?.max()),
    standsAt: (place: number[]) =>
      vi.waitFor(async () => expect(await page.evaluate(() => [screenX, screenY, outerWidth, outerHeight])).toEqual(place), { timeout: 10_000 }),
  };
}

test.skipIf(!display)('The window grows to its last place and shrinks back to the middle of the screen', async () => {
  const { resize, standsAt } = await open(profileWithPlace(150, 100, 1100, 700));
  await standsAt(LOGIN_WINDOW);
  for (const animate of [true, false]) {
    await resize({ animate });
    await standsAt([150, 100, 1100, 700]);
    await resize({ animate, isLogin: true });
    await standsAt(LOGIN_WINDOW);
  }
});

test.skipIf(!display)('The window comes back onto the screen when its own is gone, and maximised when it was left so', async () => {
  const profile = profileWithPlace(4000, 100, 1100, 700);
  const first = await open(profile);
  await first.resize({ animate: true });
  await first.standsAt([40, 40, 1100, 700]);
  await first.toggleMaximised();
  await first.standsAt([0, 0, 1600, 1000]);
  await first.application.stop();

  const second = await open(profile);
  await second.resize({ animate: true });
  await second.standsAt([0, 0, 1600, 1000]);
  await second.toggleMaximised();
  await second.standsAt([40, 40, 1100, 700]);
});
