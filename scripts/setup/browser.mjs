import { accessSync, closeSync, constants, openSync, readSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';

const NAMES = {
  linux: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'],
  darwin: [],
  win32: ['chrome.exe', 'msedge.exe'],
};

const FLATPAK_FOLDERS = ['/var/lib/flatpak', join(homedir(), '.local/share/flatpak')];
const FLATPAKS = ['org.chromium.Chromium', 'com.google.Chrome', 'com.microsoft.Edge'];

const MAC_BROWSERS = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

const PLACES = {
  // A desktop's own menu may start Lumeto without these folders in the path.
  linux: ['/snap/bin/chromium', ...FLATPAK_FOLDERS.flatMap((folder) => FLATPAKS.map((name) => join(folder, 'exports/bin', name)))],
  darwin: ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
    MAC_BROWSERS.map((name) => join(folder, `${name}.app/Contents/MacOS`, name)),
  ),
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((folder) => {
    const base = process.env[folder];
    return base ? [join(base, 'Google/Chrome/Application/chrome.exe'), join(base, 'Microsoft/Edge/Application/msedge.exe')] : [];
  }),
};

const runnable = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

const SCRIPT_BYTES = 4096;

/** The beginning of a script; nothing for other programs. */
function readScript(file) {
  const bytes = Buffer.alloc(SCRIPT_BYTES);
  const handle = openSync(file, 'r');
  const length = readSync(handle, bytes);
  closeSync(handle);
  const text = bytes.toString('latin1', 0, length);
  return text.startsWith('#!') ? text : '';
}

/** Ubuntu's packages of browsers are scripts that call a snap, which may have gone. */
const behindScript = (file) => /\/\S*snap\/bin\/[\w.-]+/.exec(readScript(file))?.[0] ?? file;

/**
 * Where a snap or a Flatpak may write: its home is another one than the user's, and a profile elsewhere can't be made or is
 * gone at the next start. Null for all other programs.
 */
export function findOwnFolder(program) {
  if (process.platform !== 'linux' || !runnable(program)) return null;
  const called = behindScript(program);
  if (basename(runnable(called) ? realpathSync(called) : '') === 'snap')
    return join(homedir(), 'snap', basename(called).split('.')[0], 'common');
  const [, flatpak] = /\bflatpak run(?: --\S+)* ([\w.-]+)/.exec(readScript(program)) ?? [];
  return flatpak ? join(homedir(), '.var/app', flatpak) : null;
}

/** The Chromium-family browser to show the window with: LUMETO_BROWSER, else the first one found that may write anywhere. */
export function findBrowser() {
  if (process.env.LUMETO_BROWSER) return process.env.LUMETO_BROWSER;
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const onPath = (NAMES[process.platform] ?? []).flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = [...onPath, ...(PLACES[process.platform] ?? [])].filter((file) => runnable(file) && runnable(behindScript(file)));
  return found.find((file) => !findOwnFolder(file)) ?? found[0];
}

/** Tells the application, which reads its environment alone. Answers whether there is a browser. */
export function chooseBrowser() {
  const { env } = process;
  env.LUMETO_BROWSER = findBrowser() ?? '';
  env.LUMETO_BROWSER_FOLDER = findOwnFolder(env.LUMETO_BROWSER) ?? '';
  return env.LUMETO_BROWSER !== '';
}
