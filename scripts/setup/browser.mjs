import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

const NAMES = {
  linux: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'],
  darwin: [],
  win32: ['chrome.exe', 'msedge.exe'],
};

const MAC_BROWSERS = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

const PLACES = {
  linux: [],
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

/** The Chromium-family browser to show the window with: LUMETO_BROWSER, else the first one found. */
export function findBrowser() {
  if (process.env.LUMETO_BROWSER) return process.env.LUMETO_BROWSER;
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const onPath = (NAMES[process.platform] ?? []).flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...onPath, ...(PLACES[process.platform] ?? [])].find(runnable);
}
