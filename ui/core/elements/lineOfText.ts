/** Where Enter finishes what is typed. A date is one too, but the button of its calendar isn't: Enter presses that. */
export function isLineOfText(event: KeyboardEvent): boolean {
  return (event.target as HTMLElement).matches('input, custom-date') && event.composedPath()[0] instanceof HTMLInputElement;
}
