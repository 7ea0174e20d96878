const DAY = /^\d{2}\/\d{2}\/\d{4}$/;

/** The days that the ledger is searched for, in the order in which they were chosen. */
export function selectedDays(): string[] {
  const search = document.querySelector<HTMLInputElement>('#searchSpending')?.value ?? '';
  return search
    .split('|')
    .map((part) => part.trim())
    .filter((part) => DAY.test(part));
}

/** One day takes the place of the others, or joins and leaves them. */
export function withDay(days: readonly string[], day: string, joins: boolean): string[] {
  if (!joins) return [day];
  return days.includes(day) ? days.filter((one) => one !== day) : [...days, day];
}
