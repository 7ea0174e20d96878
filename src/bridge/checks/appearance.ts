/*
 * Guards the appearance setting: only `light`, `dark` and `system` pass, without trimming or a
 * change of letter case, so `'Dark'` is refused.
 */
import type { AppearancePreference } from '../records.ts';

const PREFERENCES: readonly unknown[] = ['light', 'dark', 'system'] satisfies AppearancePreference[];

export function isAppearancePreference(value: unknown): value is AppearancePreference {
  return PREFERENCES.includes(value);
}

export function requireAppearancePreference(value: unknown): AppearancePreference {
  if (!isAppearancePreference(value)) throw new Error('Appearance must be light, dark or system');
  return value;
}
