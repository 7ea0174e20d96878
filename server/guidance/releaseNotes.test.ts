import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';

test('anybody can read the notes, and the running version is among them', async () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  const { document } = (await openTestApp().server.inject('/api/content/whats-new')).json();
  const versions = document.entries.map((entry: { version: string }) => entry.version);
  expect(versions).toContain(version);
  expect(new Set(versions).size).toBe(versions.length);
  for (const { releasedAt } of document.entries) expect(new Date(releasedAt).toISOString().slice(0, 10)).toBe(releasedAt);
});
