import type { LedgerEntry } from '#domain/ledger/entry';

/** Whether two lists say the same, row by row. */
export function sameEntries(first: readonly LedgerEntry[], second: readonly LedgerEntry[]): boolean {
  return first.length === second.length && first.every((entry, index) => isSame(entry, second[index]));
}

function isSame(first: unknown, second: unknown): boolean {
  if (first === second) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  const [members, others] = [first as Record<string, unknown>, second as Record<string, unknown>];
  let count = 0;
  for (const name in members) {
    if (!isSame(members[name], others[name])) return false;
    count++;
  }
  for (const _name in others) count--;
  return count === 0;
}
