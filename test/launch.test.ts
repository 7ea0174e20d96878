import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Application } from './application.ts';

function newProfile(): string {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-launch-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  return profile;
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}

test('A second launch hands its address over to the first and ends', async () => {
  const profile = newProfile();
  const first = await Application.start({ profile });
  await first.page.evaluate(() => window.reviewLink?.onOpen(() => Object.assign(window, { isReviewAsked: true })));

  const second = Application.launch({ profile, values: ['lumeto://settings/review'] });
  expect(await second.ended()).toBe(0);
  await first.page.waitForFunction(() => 'isReviewAsked' in window);
  expect(await first.page.evaluate(() => window.reviewLink?.takePending())).toBe(true);
  await first.stop();
});

test('A start without a working browser ends with a word on it, and the next one works', async () => {
  const profile = newProfile();
  const broken = Application.launch({ profile, env: { LUMETO_BROWSER: process.execPath } });
  expect(await broken.ended()).toBe(1);
  expect(broken.output).toContain('browser');

  const next = await Application.start({ profile });
  await next.stop();
});

test.each(['the application', 'its browser'])('When %s is killed nothing of it goes on, and the next start works at once', async (victim) => {
  const profile = newProfile();
  const application = await Application.start({ profile });
  const { browserPid = 0, serverPid = 0, process: host } = application;
  expect([browserPid, serverPid].every(isRunning)).toBe(true);

  process.kill(victim === 'its browser' ? browserPid : (host.pid ?? 0), 'SIGKILL');
  const next = await Application.start({ profile });
  await vi.waitFor(() => expect([host.pid ?? 0, browserPid, serverPid].filter(isRunning)).toEqual([]), { timeout: 5000 });
  await next.stop();
  await application.stop();
});
