/*
 * Checks which browser chooseBrowser picks and which profile folder it reports, by laying out
 * small scripts and links that look like snaps, Flatpaks and plain packages. install makes them in
 * a temporary folder, points PATH at its bin folder and returns the two variables that
 * chooseBrowser sets.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { chooseBrowser } from './browser.mjs';

/** A computer on which these programs are installed, each with its text or the one it leads to. */
function install(programs: Record<string, string>) {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, text] of Object.entries(programs)) {
    const file = join(folder, name);
    mkdirSync(dirname(file), { recursive: true });
    // A text without #! names another program of the same folder: the link from bin/chromium to
    // bin/snap is how a snap is recognised, by its real path.
    if (!text.startsWith('#!')) symlinkSync(join(folder, text), file);
    else writeFileSync(file, text.replaceAll('~', folder));
    if (text.startsWith('#!')) chmodSync(file, 0o755);
  }
  // chooseBrowser writes to process.env itself. Stubbing both variables first lets unstubAllEnvs
  // bring back their earlier values, and an empty LUMETO_BROWSER makes it search.
  vi.stubEnv('LUMETO_BROWSER', '');
  vi.stubEnv('LUMETO_BROWSER_FOLDER', '');
  vi.stubEnv('PATH', join(folder, 'bin'));
  onTestFinished(() => void vi.unstubAllEnvs());
  chooseBrowser();
  return [process.env.LUMETO_BROWSER?.replace(`${folder}/`, ''), process.env.LUMETO_BROWSER_FOLDER];
}

const snap = { 'bin/snap': '#!/bin/sh', 'bin/chromium': 'bin/snap' };
/**
 * Here the link lies in snap/bin, outside the PATH, so it can only be reached through the script
 * in ubuntu.
 */
const hiddenSnap = { 'bin/snap': '#!/bin/sh', 'snap/bin/chromium': 'bin/snap' };
/**
 * The ~ becomes the temporary folder. Used without hiddenSnap, the script calls a file that
 * doesn't exist, and the browser has to be passed over.
 */
const ubuntu = { 'bin/chromium-browser': '#!/bin/sh\nexec ~/snap/bin/chromium "$@"' };
const chrome = { 'bin/google-chrome': '#!/bin/bash\nexec /opt/google/chrome/chrome "$@"' };
/**
 * The options between run and the application's name must be skipped to find
 * org.chromium.Chromium.
 */
const flatpak = { 'bin/chromium': '#!/bin/sh\nexec /usr/bin/flatpak run --branch=stable --arch=x86_64 org.chromium.Chromium "$@"' };
const snapFolder = join(homedir(), 'snap/chromium/common');

// With a snap and a plain browser, Chromium is found first, but Chrome wins because it needs no
// folder of its own; hence the empty string.
test.runIf(process.platform === 'linux').each([
  ['a snap', snap, 'bin/chromium', snapFolder],
  ['a package that calls a snap', { ...hiddenSnap, ...ubuntu }, 'bin/chromium-browser', snapFolder],
  ['a snap and a plain one', { ...snap, ...chrome }, 'bin/google-chrome', ''],
  ['a package whose snap has gone', { ...ubuntu, ...chrome }, 'bin/google-chrome', ''],
  ['a Flatpak', flatpak, 'bin/chromium', join(homedir(), '.var/app/org.chromium.Chromium')],
])('where the browser is %s, its profile lies where it may write', (_what, programs, program, folder) => {
  expect(install(programs)).toEqual([program, folder]);
});
