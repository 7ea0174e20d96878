/*
 * Runs the real launcher in child processes against a temporary installation whose new build is a
 * one-line program that fails in a chosen way. The old build only notes the arguments it was
 * started with. The tests then compare installation.json and that note, to see whether the trial
 * went on, was given back a start or ended with the old build.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

/** An installation right after an update: the new build has not started yet. */
function installUpdate(newBuild: string) {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-launch-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = (name: string) => join(folder, name);
  // The arguments are written to a file because the children run with their output ignored.
  const noteRun = `(await import('node:fs')).writeFileSync(${JSON.stringify(file('old-runs'))}, process.argv.slice(2).join())`;
  const builds = { new: newBuild, old: noteRun };
  for (const [name, program] of Object.entries(builds)) {
    mkdirSync(file(`builds/${name}`), { recursive: true });
    writeFileSync(file(`builds/${name}/start.mjs`), program);
  }
  for (const part of ['launch.mjs', 'startBuild.mjs', '../setup/requireNode.mjs'])
    cpSync(join(import.meta.dirname, part), file(basename(part)));
  writeFileSync(file('installation.json'), JSON.stringify({ current: 'new', previous: 'old', startsLeft: 2 }));
  const start = () => spawn(process.execPath, [file('launch.mjs'), 'lumeto://callback'], { stdio: 'ignore' });
  return {
    start,
    // Resolves when the launched process ends, not when a replacement that it has spawned does.
    launch: () => once(start(), 'exit'),
    state: () => JSON.parse(readFileSync(file('installation.json'), 'utf8')),
    oldRuns: () => existsSync(file('old-runs')) && readFileSync(file('old-runs'), 'utf8'),
  };
}

const GONE_BACK = { current: 'old', refused: 'new', hasGoneBack: true };

test.each([
  ['throws', "throw new Error('Broken')"],
  ['lacks a part', "await import('./missing.mjs')"],
])('when the new build %s, the one before it starts at once', async (_name, program) => {
  const { launch, state, oldRuns } = installUpdate(program);
  await launch();
  // The old build runs in a detached process that may outlive the launch, hence the waiting. It
  // must get the same arguments as the failed one.
  await vi.waitFor(() => expect(oldRuns()).toBe('lumeto://callback'));
  expect(state()).toEqual(GONE_BACK);
});

test('a new build that dies without a word may try again, and then no more', async () => {
  // SIGKILL lets no exit handler run, so only the count taken before the start shows the failure:
  // 2 becomes 1, then 0, and the third launch goes back and runs the old build itself.
  const { launch, state, oldRuns } = installUpdate("process.kill(process.pid, 'SIGKILL')");
  await launch();
  await launch();
  expect([state(), oldRuns()]).toEqual([{ current: 'new', previous: 'old', startsLeft: 0 }, false]);
  await launch();
  expect([state(), oldRuns()]).toEqual([GONE_BACK, 'lumeto://callback']);
});

test('a new build that is closed at once, again and again, stays', async () => {
  const { launch, state, oldRuns } = installUpdate('process.exit(0)');
  for (const _ of ['first', 'second', 'third', 'fourth']) await launch();
  // Each launch takes a start, 2 to 1, and its exit handler gives it back because code 0 came
  // within seconds.
  expect([state(), oldRuns()]).toEqual([{ current: 'new', previous: 'old', startsLeft: 2 }, false]);
});

test('launches beside a running one are no tries', async () => {
  // Only the process named in owner.pid stays alive; the later ones, which find it running, end at
  // once.
  const staysIfFirst = `const { readFileSync } = await import('node:fs');
    const owner = readFileSync(new URL('../../owner.pid', import.meta.url), 'utf8');
    if (owner === String(process.pid)) setInterval(() => {}, 1000);`;
  const { start, launch, state } = installUpdate(staysIfFirst);
  const first = start();
  // The first process has to own the installation and have counted its start before the others are
  // launched, or one of them could become the owner.
  await vi.waitFor(() => expect(state().startsLeft).toBe(1));
  await launch();
  await launch();
  expect(state()).toEqual({ current: 'new', previous: 'old', startsLeft: 1 });
  first.kill();
});
