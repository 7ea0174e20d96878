import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { settings } from '#settings';
import type { BrowserOptions } from './launchFlags.ts';

const LONGEST_WAIT_MS = 5000;
const LOOK_MS = 50;

const NAME_LENGTH = 12;

const LOCK = 'SingletonLock';

/** Beside everything else; but a browser in a sandbox of its own may write into one folder alone. */
export function profileFolderOf(userDataPath: string): string {
  const ownFolder = process.env.LUMETO_BROWSER_FOLDER;
  if (!ownFolder || userDataPath.startsWith(ownFolder)) return join(userDataPath, 'browser');
  return join(ownFolder, settings.appName, createHash('sha256').update(userDataPath).digest('hex').slice(0, NAME_LENGTH));
}

/** The browser of an application that was killed needs a moment to end, and holds its profile until then. */
export async function waitForProfile(folder: string): Promise<void> {
  forgetOtherComputer(folder);
  for (const end = Date.now() + LONGEST_WAIT_MS; isHeld(folder) && Date.now() < end;) await pause(LOOK_MS);
}

/**
 * A profile from a backup, or from before the computer got another name, looks to the browser as if it were in use
 * elsewhere. Who gets here has Lumeto's own lock, so nobody uses it.
 */
export function forgetOtherComputer(folder: string): void {
  const { host } = readLock(folder) ?? {};
  if (!host || host === hostname()) return;
  for (const name of [LOCK, 'SingletonSocket', 'SingletonCookie']) rmSync(join(folder, name), { force: true });
}

function isHeld(folder: string): boolean {
  try {
    return process.kill(readLock(folder)?.holder ?? NaN, 0);
  } catch {
    return false;
  }
}

function readLock(folder: string): { host: string; holder: number } | null {
  try {
    const [, host = '', holder] = /^(.*)-(\d+)$/.exec(readlinkSync(join(folder, LOCK))) ?? [];
    return { host, holder: Number(holder) };
  } catch {
    return null;
  }
}

/** Whoever chooses "System" follows the desktop at once: the pages' own scheme lies over this one. */
const SYSTEM_SCHEME = 0;

/** Otherwise the browser connects to where the page wants to go before the page's rules are asked. */
const PREDICT_NOTHING = 2;

/** Chromium leaves the frame to the window manager. */
export function prepareProfile(options: BrowserOptions): void {
  try {
    writePreferences(options);
  } catch (error) {
    console.warn('The browser keeps its old preferences:', error);
  }
}

function writePreferences({ profileFolder: folder, spelling }: BrowserOptions): void {
  const file = join(folder, 'Default', 'Preferences');
  const preferences = existsSync(file) ? readPreferences(file) : {};
  const browser = asRecord(preferences.browser);
  const extensions = asRecord(preferences.extensions);
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(
    `${file}.new`,
    JSON.stringify({
      ...preferences,
      browser: {
        ...browser,
        custom_chrome_frame: false,
        enable_spellchecking: spelling.isEnabled,
        // The browser has two names for this setting, and goes by the newer one.
        theme: { ...asRecord(browser.theme), color_scheme: SYSTEM_SCHEME, color_scheme2: SYSTEM_SCHEME },
      },
      extensions: { ...extensions, theme: { ...asRecord(extensions.theme), system_theme: 0 } },
      profile: { ...asRecord(preferences.profile), exit_type: 'Normal', password_manager_enabled: false },
      spellcheck: { ...asRecord(preferences.spellcheck), ...(spelling.languages.length > 0 ? { dictionaries: spelling.languages } : {}) },
      net: { ...asRecord(preferences.net), network_prediction_options: PREDICT_NOTHING },
      // Chromium would offer to keep passwords and addresses in a place of its own.
      credentials_enable_service: false,
      autofill: { ...asRecord(preferences.autofill), profile_enabled: false, credit_card_enabled: false },
    }),
  );
  renameSync(`${file}.new`, file);
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    return asRecord(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return {};
  }
}

function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : {};
}
