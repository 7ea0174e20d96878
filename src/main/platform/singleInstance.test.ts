import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimSingleInstance } from './singleInstance.ts';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

test('Of several launches at once one stays, and hears the others out', async () => {
  const folder = newFolder();
  const heard: string[][] = [];
  const launches = ['a', 'b', 'c', 'd'].map((name) =>
    claimSingleInstance(folder, [name, 'lumeto://callback'], (values) => heard.push(values)),
  );
  const staying = (await Promise.all(launches)).filter((leave) => leave !== null);
  expect(staying).toHaveLength(1);
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  expect(heard.every(([, address]) => address === 'lumeto://callback')).toBe(true);

  staying[0]?.();
  const next = await claimSingleInstance(folder, [], () => {});
  expect(next).not.toBeNull();
  next?.();
});

test.skipIf(process.platform === 'win32')('What a killed instance left behind stops nobody', async () => {
  const folder = newFolder();
  const listenAndDie = `require('node:net').createServer().listen(${JSON.stringify(join(folder, 'instance.sock'))}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', listenAndDie]);
  const leave = await claimSingleInstance(folder, [], () => {});
  expect(leave).not.toBeNull();
  leave?.();
});
