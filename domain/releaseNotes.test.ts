import { expect, test } from 'vitest';
import { readReleaseHistory } from './releaseNotes';

const release = (version: unknown, fields = {}) => ({ version, title: 'News', releasedAt: '2026-12-30', details: [], ...fields });
const history = (...entries: unknown[]) => ({ schemaVersion: 1, entries });

test('releases are listed newest first, a pre-release below its release', () => {
  const versions = ['1.2.3-rc.2', 'v1.9.9', '1.2.3', 'V1.10.0', '1.2.3-rc.10', ' 1.2.3-beta '];
  const sorted = readReleaseHistory(history(...versions.map((version) => release(version))));
  expect(sorted.map(({ version }) => version)).toEqual(['1.10.0', '1.9.9', '1.2.3', '1.2.3-rc.10', '1.2.3-rc.2', '1.2.3-beta']);
});

test.each([
  ['another schema', { schemaVersion: 2, entries: [] }],
  ['too many releases', history(...Array.from({ length: 201 }, (_, patch) => release(`1.0.${patch}`)))],
  ['too long a text', history(release('1.0.0', { title: 'a'.repeat(524_288) }))],
  ['one version twice', history(release('1.2.3'), release('v1.2.3'))],
  ['half a version', history(release('1.2.3'), release('1.2'))],
  ['a month of one digit', history(release('1.2.3', { releasedAt: '2026-1-30' }))],
  ['notes that are no list', history(release('1.2.3', { details: 'Better' }))],
  ['no document', undefined],
])('a document with %s is refused as a whole', (_fault, document) => {
  expect(() => readReleaseHistory(document)).toThrow('Invalid release');
});
