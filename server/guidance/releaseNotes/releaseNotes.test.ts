import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readReleaseHistory } from '#domain/releaseNotes';
import { openTestApp } from '#server/testing/testApp';

test('anybody can read the notes, and the running version is among them', async () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  const { document } = (await openTestApp().server.inject('/api/content/whats-new')).json();
  const releases = readReleaseHistory(document);
  expect(releases.map((release) => release.version)).toContain(version);
  for (const { releasedAt } of releases) expect(new Date(releasedAt).toISOString().slice(0, 10)).toBe(releasedAt);
});
