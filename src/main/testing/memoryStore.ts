/*
 * Keeps settings in a plain object under whole keys; dots aren't split.
 */
import type { SettingsStore } from '../utils/settingsStore.ts';

export function memoryStore(values: Record<string, unknown> = {}): SettingsStore & { values: Record<string, unknown> } {
  return { values, get: (key) => values[key], set: (key, value) => void (values[key] = value) };
}
