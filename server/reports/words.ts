import type { Pence } from '#domain/money';

/** "12%" of more than nothing; what rounds to none or all of it says so. */
export function shareText(part: Pence, whole: Pence): string {
  const percent = whole === 0 ? 0 : Math.round((part / whole) * 100);
  if (percent === 0 && part > 0) return 'less than 1%';
  if (percent === 100 && part < whole) return 'more than 99%';
  return `${percent}%`;
}

/** "Salary and Sales". */
export function listNames(names: Iterable<string>): string {
  const [first = '', second, ...others] = names;
  if (!second) return first;
  return others.length > 0 ? `${first}, ${second} and others` : `${first} and ${second}`;
}
