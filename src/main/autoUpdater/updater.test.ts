/*
 * Draws roll-outs for 400 simulated machines and compares which of them each release reaches. The
 * draw is a hash of machine and version, so the counts come out the same at every run.
 */
import { expect, test } from 'vitest';
import { FakePlatform } from '../testing/fakePlatform.ts';
import type { Feed } from './feed.ts';
import type { Installation } from './installation.ts';
import type { Release } from './release.ts';
import { Updater } from './updater.ts';

const release = (version: string, rolloutPercentage: number): Release => ({
  version,
  rolloutPercentage,
  system: 'darwin',
  architecture: process.arch,
  nodeModules: process.versions.modules,
  file: 'package.tgz',
  size: 1,
  sha512: '',
});

test('a roll-out reaches its share of all installations, keeps those it has reached, and begins with others each time', async () => {
  const updaters = Array.from({ length: 400 }, (_, index) => {
    const platform = Object.assign(new FakePlatform(), { machineId: async () => `machine ${index}` });
    // The feed and the installation can be empty objects, since isWithinRollout asks nothing but
    // the platform, for its machine id.
    return new Updater({ platform, system: 'darwin', publicKey: '', feed: {} as Feed, installation: {} as Installation });
  });
  const reached = async (version: string, share: number): Promise<number[]> => {
    const answers = await Promise.all(updaters.map((updater) => updater.isWithinRollout(release(version, share))));
    return answers.flatMap((isReached, index) => (isReached ? [index] : []));
  };
  const [first, more, next] = [await reached('1.3.0', 25), await reached('1.3.0', 60), await reached('1.4.0', 25)];
  // A quarter of 400 is 100; the bounds leave room for an uneven hash. The 60 per cent must
  // contain these machines, as a draw below 25 is also below 60.
  expect(first.length).toBeGreaterThan(70);
  expect(first.length).toBeLessThan(130);
  expect(more).toEqual(expect.arrayContaining(first));
  expect(next).not.toEqual(first);
});
