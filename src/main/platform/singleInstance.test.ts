/*
 * Makes rival claims on one temporary folder and checks that a single one gets the instance.
 * Covered are launches at the same moment, a launch while the holder is leaving, and the remains
 * of a killed process. The folder decides the address, so a fresh one for each test keeps them
 * apart.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimSingleInstance } from './singleInstance.ts';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

test('of several launches at once one stays, and hears the others out', async () => {
  const folder = newFolder();
  const heard: string[][] = [];
  const launches = ['a', 'b', 'c', 'd'].map((name) =>
    claimSingleInstance(folder, [name, 'lumeto://callback'], (values) => heard.push(values)),
  );
  const staying = (await Promise.all(launches)).filter((instance) => instance !== null);
  expect(staying).toHaveLength(1);
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  // Which launch stays is left open, so only the address they share is compared.
  expect(heard.every(([, address]) => address === 'lumeto://callback')).toBe(true);

  staying[0]?.end();
});

test('a launch while the last instance is leaving waits and takes its place', async () => {
  const folder = newFolder();
  const told = vi.fn();
  const first = await claimSingleInstance(folder, [], told);
  // It still listens, but answers that it is leaving, so the second claim keeps asking until the
  // server is closed.
  first?.leave();
  const second = claimSingleInstance(folder, [], () => {});
  await pause(200);
  first?.end();
  const instance = await second;
  expect(instance).not.toBeNull();
  expect(told).not.toHaveBeenCalled();
  instance?.end();
});

test.skipIf(process.platform === 'win32')('what a killed instance left behind stops nobody', async () => {
  const folder = newFolder();
  // SIGKILL gives the process no chance to close its server, so the socket's file stays behind.
  const listenAndDie = `require('node:net').createServer().listen(${JSON.stringify(join(folder, 'instance.sock'))}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', listenAndDie]);
  const lock = join(folder, 'instance.lock');
  mkdirSync(lock);
  // Dated one second into 1970, the lock is far older than a turn may last and is removed instead
  // of waited for.
  utimesSync(lock, 1, 1);
  const instances = await Promise.all(['a', 'b', 'c'].map((name) => claimSingleInstance(folder, [name], () => {})));
  expect(instances.filter((instance) => instance !== null)).toHaveLength(1);
  instances.forEach((instance) => instance?.end());
});
