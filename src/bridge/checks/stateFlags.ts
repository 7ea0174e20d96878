/*
 * Lets through the one listed flag key and real booleans. Nothing is converted first, so `'true'`
 * or 1 as a value throws.
 */
import type { StateFlagKey } from '../records.ts';

const STATE_FLAG_KEYS: readonly unknown[] = ['auth.onboarded'] satisfies StateFlagKey[];

export function requireStateFlagKey(key: unknown): StateFlagKey {
  if (!STATE_FLAG_KEYS.includes(key)) throw new Error('State flag is not allowed');
  return key as StateFlagKey;
}

export function requireStateFlagValue(value: unknown): boolean {
  if (typeof value !== 'boolean') throw new Error('State flag value must be boolean');
  return value;
}
