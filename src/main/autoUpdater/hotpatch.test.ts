/*
 * Pins down how releases are named and when one counts as an update. The first test covers the
 * parsing of versions and tags. The others wrap a small set of rules with `enableHotpatchUpdates`
 * and ask it about offers: another version is left to the rules' own answer, the same version is
 * judged by its revision, and an offer that contradicts itself is rejected.
 */
import { describe, expect, test } from 'vitest';
import { enableHotpatchUpdates, getReleaseIdentity, normaliseReleaseVersion, type OfferedRelease } from './hotpatch.ts';

test('a release is known by its version and its revision', () => {
  const third = { tag: 'v1.2.3-hf.3', version: '1.2.3', revision: 3, buildVersion: '1.2.3.3' };
  expect(getReleaseIdentity('v1.2.3-hf.3', 'v1.2.3')).toEqual(third);
  expect(getReleaseIdentity('v1.2.3', '1.2.3')).toMatchObject({ revision: 0, buildVersion: '1.2.3.0' });
  // Revisions in a tag run from 1 to 9, and revision 0 is written without a suffix. The line break
  // is refused because `$` without the `m` flag matches only at the very end.
  for (const tag of ['v1.2.3-hf.0', 'v1.2.3-hf.10', '1.2.3', 'v1.2.4', 'v1.2.3\n', undefined])
    expect(() => getReleaseIdentity(tag, '1.2.3')).toThrow('Use v1.2.3 or v1.2.3-hf.1 through -hf.9.');
  // A leading zero is refused, so that one version can't be written in two ways.
  for (const version of ['1.2.03', '1.2.3-beta', '1.2', 'V1.2.3', 123, null])
    expect(() => normaliseReleaseVersion(version)).toThrow('A stable Lumeto release version is required.');
});

describe('with 1.2.3, revision 3, installed', () => {
  const rules = (isWithinRollout = true) => {
    const own = {
      installedVersion: '1.2.3',
      // Knows nothing of revisions, so a yes for 1.2.3 can come only from the wrapper.
      isUpdateAvailable: async ({ version }: OfferedRelease) => version === '1.3.0',
      isUpdateSupported: () => true,
      isWithinRollout: async () => isWithinRollout,
    };
    // Replaces the method on `own` itself, which is why `own` is returned afterwards.
    enableHotpatchUpdates(own, 3);
    return own;
  };

  // Revision 9 of 1.2.2 is no update although 9 is above 3: revisions are compared only within the
  // installed version.
  test.each([
    [{ version: '1.2.3', hotpatchRevision: 4, releaseTag: 'v1.2.3-hf.4' }, true],
    [{ version: '1.2.3', hotpatchRevision: 3, releaseTag: 'v1.2.3-hf.3' }, false],
    [{ version: '1.2.3' }, false],
    [{ version: '1.3.0' }, true],
    [{ version: '1.2.2', hotpatchRevision: 9, releaseTag: 'v1.2.2-hf.9' }, false],
  ])('%o is an update: %s', async (release, isUpdate) => {
    expect(await rules().isUpdateAvailable(release)).toBe(isUpdate);
  });

  // The third offer has a revision but no tag, and any revision above 0 needs one. The last fails
  // on its revision before its missing tag matters.
  test.each([
    [{ version: '1.2.3', hotpatchRevision: 4, releaseTag: 'v1.2.3-hf.5' }, 'The release tag and hotpatch revision do not match.'],
    [{ version: '1.2.3', hotpatchRevision: 4, releaseTag: 'v1.2.4-hf.4' }, 'Use v1.2.3 or v1.2.3-hf.1 through -hf.9.'],
    [{ version: '1.2.3', hotpatchRevision: 4 }, 'Use v1.2.3 or v1.2.3-hf.1 through -hf.9.'],
    [{ version: '1.3.0', hotpatchRevision: 10 }, 'The hotpatch revision must be an integer from 0 to 9.'],
  ])('%o makes no sense', async (release, reason) => {
    await expect(rules().isUpdateAvailable(release)).rejects.toThrow(reason);
  });

  test('waits with a revision until the roll-out reaches this installation', async () => {
    const release = { version: '1.2.3', hotpatchRevision: 4, releaseTag: 'v1.2.3-hf.4' };
    expect(await rules(false).isUpdateAvailable(release)).toBe(false);
  });
});
