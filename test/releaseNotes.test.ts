import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { version } from '../package.json';
import { Application } from './application.ts';

test('after an update its release notes open by themselves, once', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-release-notes-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  const versions = { fromVersion: '1.0.0', toVersion: version };
  const pendingUpdate = { ...versions, installedByUpdater: true, platform: 'linux', recordedAt: '2026-12-30T09:00:00Z' };
  writeFileSync(join(profile, 'lumeto.json'), JSON.stringify({ changelog: { pendingUpdate } }));
  const application = await Application.start({ demo: true, profile });
  onTestFinished(() => application.stop());
  const { page } = application;

  await page.waitForSelector('#closeChangelog:focus');
  expect(await page.textContent('#changelogMeta')).toContain(`Version ${version}`);
  expect(await page.locator('#changelogBody li').count()).toBeGreaterThan(0);
  await page.keyboard.press('Escape');
  await page.waitForSelector('#changelogContainer', { state: 'hidden' });
  expect(await page.evaluate((running) => window.changelogUpdate?.getPending(running), version)).toBeNull();
});
