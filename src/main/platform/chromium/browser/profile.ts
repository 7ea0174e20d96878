import { existsSync, mkdirSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { BrowserOptions } from './launchFlags.ts';

const LONGEST_WAIT_MS = 5000;
const LOOK_MS = 50;

/** The browser of an application that was killed needs a moment to end, and holds its profile until then. */
export async function waitForProfile(folder: string): Promise<void> {
  for (const end = Date.now() + LONGEST_WAIT_MS; isHeld(folder) && Date.now() < end;) await pause(LOOK_MS);
}

function isHeld(folder: string): boolean {
  try {
    // "host-processId"
    const [, holder] = /-(\d+)$/.exec(readlinkSync(join(folder, 'SingletonLock'))) ?? [];
    return process.kill(Number(holder), 0);
  } catch {
    return false;
  }
}

const COLOUR_SCHEMES = { system: 0, light: 1, dark: 2 };

/** Chromium's own surfaces follow the theme from the first moment, and leave the frame to the window manager. */
export function prepareProfile({ profileFolder: folder, theme, spelling }: BrowserOptions): void {
  const file = join(folder, 'Default', 'Preferences');
  const preferences = existsSync(file) ? readPreferences(file) : {};
  const browser = asRecord(preferences.browser);
  const extensions = asRecord(preferences.extensions);
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(
    file,
    JSON.stringify({
      ...preferences,
      browser: {
        ...browser,
        custom_chrome_frame: false,
        enable_spellchecking: spelling.isEnabled,
        theme: { ...asRecord(browser.theme), color_scheme: COLOUR_SCHEMES[theme ?? 'system'] },
      },
      extensions: { ...extensions, theme: { ...asRecord(extensions.theme), system_theme: 0 } },
      profile: { ...asRecord(preferences.profile), exit_type: 'Normal', password_manager_enabled: false },
      spellcheck: { ...asRecord(preferences.spellcheck), ...(spelling.languages.length > 0 ? { dictionaries: spelling.languages } : {}) },
      // Chromium would offer to keep passwords and addresses in a place of its own.
      credentials_enable_service: false,
      autofill: { ...asRecord(preferences.autofill), profile_enabled: false, credit_card_enabled: false },
    }),
  );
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
