/*
 * Puts a shell script in the place of zenity and checks what programDialog hands to it and makes
 * of its output, its exit code and an abort. The script lies in a temporary folder that is the
 * whole PATH, and a test installs the one it needs before it opens the dialog.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { programDialog, zenity } from './programDialogs.ts';

let folder: string;
let going: AbortController;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lumeto-dialog-'));
  going = new AbortController();
  // No real zenity can be found this way; the scripts have to make do with what the shell has
  // built in.
  vi.stubEnv('PATH', folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

function install(script: string): void {
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n${script}\n`);
  // Without the right to execute, it couldn't be started.
  chmodSync(join(folder, 'zenity'), 0o755);
}

const open = () =>
  programDialog(zenity)({
    title: `Ada's "$(exit 9)" file`,
    folder: '/home/ada; exit 9',
    kind: { name: 'CSV files', extension: 'csv' },
    signal: going.signal,
  });

test.runIf(process.platform !== 'win32')('hands every text over as it is, and reads the path to its last blank', async () => {
  // Writes down each argument on a line of its own, then answers with a path that ends in a blank.
  install(`printf '%s\\n' "$@" > "${folder}/told"; printf '/home/ada/bank .csv \\n'`);
  expect(await open()).toBe('/home/ada/bank .csv ');
  expect(readFileSync(join(folder, 'told'), 'utf8').split('\n')).toEqual(
    expect.arrayContaining([`--title=Ada's "$(exit 9)" file`, '--filename=/home/ada; exit 9/']),
  );
});

test.runIf(process.platform !== 'win32')(
  'tells a closed dialog from one that could not open, and closes one nobody waits for',
  async () => {
    // Nothing is installed yet, so the program can't start.
    await expect(open()).rejects.toThrow('ENOENT');
    install('exit 1');
    expect(await open()).toBeNull();
    // Any code but 1 is a failure, not a closed dialog.
    install('exit 255');
    await expect(open()).rejects.toThrow('Command failed');
    // Never ends by itself, so only the abort can settle the promise.
    install('while :; do :; done');
    const opened = open();
    going.abort();
    await expect(opened).rejects.toThrow('aborted');
  },
);
