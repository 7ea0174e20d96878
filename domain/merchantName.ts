/** The key form of a merchant's name: two names denote one merchant when their keys are equal. */
export function normaliseName(name: string): string {
  return name.trim().toLowerCase().replaceAll('\u2019', "'").replace(/\s+/g, ' ');
}
