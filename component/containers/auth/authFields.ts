const field = (id: string) => document.getElementById(id) as HTMLInputElement | null;

/** As typed: passwords may begin or end with a blank. */
export const typed = (id: string) => field(id)?.value ?? '';
export const trimmed = (id: string) => typed(id).trim();
export const isTicked = (id: string) => Boolean(field(id)?.checked);

export function fill(id: string, value: string): void {
  const input = field(id);
  if (input) input.value = value;
}

/** Waits for the page switch, which would take the focus away again. */
export function focusSoon(id: string): void {
  requestAnimationFrame(() => field(id)?.focus());
}
