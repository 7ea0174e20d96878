/** What a control is called for those who can't see its surroundings. */
export function accessibleName(control: HTMLElement, internals: ElementInternals, otherwise: string): string {
  return control.getAttribute('aria-label') || internals.labels[0]?.textContent?.trim() || otherwise;
}
