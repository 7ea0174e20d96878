/** How much of a budget is used, and how far it is exceeded, for the track within an element. */
export function fillTrack({ style }: HTMLElement, usagePercent: number): void {
  style.setProperty('--budget-usage-pct', `${Math.min(100, Math.max(0, usagePercent))}%`);
  style.setProperty('--budget-overflow-pct', `${Math.min(100, Math.max(0, usagePercent - 100))}%`);
}
