/*
 * Checks when a build on trial is confirmed or ended, and when the gate lets the application start
 * without looking for a server. Each test gets a temporary folder laid out like an installation: a
 * state file, an owner file and a running build under `builds`. The first two tests read the state
 * file and the exit codes afterwards; the gate's cases each spoil one condition.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { initialiseAppearance } from '../appearance.ts';
import { FakePlatform } from '../testing/fakePlatform.ts';
import { memoryStore } from '../testing/memoryStore.ts';
import { confirmStart, runForcedUpdateGate } from './atStart.ts';

const ON_TRIAL = { current: 'new', previous: 'old', startsLeft: 2 };

let platform: FakePlatform;
let stateFile: string;
let ownerFile: string;

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-installation-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  stateFile = join(folder, 'installation.json');
  writeFileSync(stateFile, JSON.stringify(ON_TRIAL));
  ownerFile = join(folder, 'owner.pid');
  // `Installation.find` answers null unless this file names the running process.
  writeFileSync(ownerFile, String(process.pid));
  platform = new FakePlatform();
  platform.userDataPath = folder;
  platform.appPath = join(folder, 'builds/new');
  mkdirSync(platform.appPath, { recursive: true });
});

test('a new build has proved itself once its server answers', async () => {
  await confirmStart(platform, async () => {});
  expect([JSON.parse(readFileSync(stateFile, 'utf8')), platform.exitCodes]).toEqual([{ current: 'new' }, []]);
});

test('a new build without a server ends as failed, which brings the one before it back', async () => {
  // Each failed try is logged, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await confirmStart(platform, () => Promise.reject(new Error('Nobody is there')));
  // The state stays as it was, `startsLeft` included: ending a build writes nothing, it only quits
  // with code 1.
  expect([JSON.parse(readFileSync(stateFile, 'utf8')), platform.exitCodes]).toEqual([ON_TRIAL, [1]]);
});

// The system has a feed folder and the key isn't empty, so the spoiled condition alone makes the
// gate answer early.
test.each<[string, () => void]>([
  ['a development run', () => (platform.isPackaged = false)],
  ['a build in a checkout', () => (platform.appPath = join(platform.userDataPath, 'out/new'))],
  ['who may not write', () => rmSync(ownerFile)],
  ['who is not the first', () => writeFileSync(ownerFile, String(process.ppid))],
])('%s asks no feed', async (_name, change) => {
  change();
  const locateServer = vi.fn();
  const surroundings = { platform, appearance: initialiseAppearance(platform, memoryStore()), store: memoryStore() };
  expect(await runForcedUpdateGate(surroundings, { system: 'win32', publicKey: 'key', locateServer })).toBe(true);
  expect([locateServer.mock.calls, platform.openWindows]).toEqual([[], []]);
});
