import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chooseBrowser } from './browser.mjs';
import { withLock } from './lock.mjs';
import { canInstallPackages, installPackages, isOnPath } from './system.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '../..');
const [major, minor] = process.versions.node.split('.').map(Number);
/** What Vite needs, which builds Lumeto. */
const canBuild = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19);

/** Everything a fresh checkout needs before it can be built. Uses nothing that isn't part of Node itself. */
export async function setUpPackages() {
  if (!canBuild) throw new Error(`Lumeto needs Node 20.19 or newer, but neither 21 nor 22.0 to 22.11; this is ${process.version}.`);
  // The page's build takes them for parts of an address.
  if (/[#?]/.test(projectFolder)) throw new Error(`Lumeto can't be built where a folder has # or ? in its name: ${projectFolder}`);
  if (hasPackages()) return;
  await withLock(join(projectFolder, 'out', 'install.lock'), () => hasPackages() || installDependencies());
}

export function setUpBrowser() {
  if (chooseBrowser()) return;
  installPackages('chromium');
  if (chooseBrowser()) return;
  throw new Error(
    'Lumeto shows its window with Chromium, Chrome or Edge, and found none: install one of them, or name its program in LUMETO_BROWSER.',
  );
}

/** Compares what is installed with what the lock file asks for, and with the Node that runs now. */
function hasPackages() {
  return hasWantedPackages() && fitsNode();
}

/** What is compiled for one Node can't be loaded by the next. */
function fitsNode() {
  try {
    process.dlopen({ exports: {} }, join(projectFolder, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node'));
    return true;
  } catch {
    return false;
  }
}

function hasWantedPackages() {
  const wanted = join(projectFolder, 'package-lock.json');
  const installed = join(projectFolder, 'node_modules', '.package-lock.json');
  const changed = (file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (!changed(installed)) return false;
  if (changed(installed) >= changed(wanted)) return true;
  const read = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;
  const present = read(installed);
  return Object.entries(read(wanted)).every(
    ([path, { version, optional, peer }]) => !path || optional || peer || present[path]?.version === version,
  );
}

function installDependencies() {
  console.log('Installing the packages Lumeto is built with; the first time this takes a minute or two …');
  if (runInstall() === 0) return;
  // The database comes ready-made for most systems; elsewhere it has to be compiled.
  if (canInstallPackages && !['g++', 'make', 'python3'].every(isOnPath)) {
    installPackages('g++', 'make', 'python3');
    if (runInstall() === 0) return;
  }
  throw new Error(
    'The packages could not be installed: see the messages above. Without a network connection, or without a C++ compiler, "npm ci" fails.',
  );
}

function runInstall() {
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const values = ['ci', '--no-audit', '--no-fund', '--loglevel=error'];
  const env = { ...process.env, ...ownHeaders() };
  return spawnSync(npm, values, { cwd: projectFolder, env, stdio: 'inherit', shell: process.platform === 'win32' }).status;
}

/** What is compiled needs Node's headers; those that came with it spare a download. */
function ownHeaders() {
  const home = dirname(dirname(process.execPath));
  return existsSync(join(home, 'include/node/node.h')) ? { npm_config_nodedir: home } : {};
}
