/** Whether two lists of records say the same, row by row. */
export function sameRows(first: readonly object[], second: readonly object[]): boolean {
  return first.length === second.length && first.every((row, index) => isSame(row, second[index]));
}

function isSame(first: unknown, second: unknown): boolean {
  if (first === second) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  const [members, others] = [first as Record<string, unknown>, second as Record<string, unknown>];
  let difference = 0;
  for (const name in members) {
    if (!isSame(members[name], others[name])) return false;
    difference++;
  }
  for (const _name in others) difference--;
  return difference === 0;
}
