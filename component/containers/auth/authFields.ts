const field = (id: string) => document.getElementById(id) as HTMLInputElement | null;

/** As typed: passwords may begin or end with a blank. */
export const typed = (id: string) => field(id)?.value ?? '';
export const trimmed = (id: string) => typed(id).trim();
export const isTicked = (id: string) => Boolean(field(id)?.checked);

export function fill(id: string, value: string): void {
  const input = field(id);
  if (input) input.value = value;
}

export function write(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}

/** Waits for the page switch, which would take the focus away again. */
export function focusSoon(id: string): void {
  requestAnimationFrame(() => field(id)?.focus());
}

/** Runs the work of a button once at a time, so that a second click can't send it again. */
export async function whileBusy(buttonId: string, work: () => Promise<void>): Promise<void> {
  const button = document.getElementById(buttonId);
  if (!button || button.ariaBusy === 'true') return;
  button.ariaBusy = 'true';
  button.classList.add('is-busy');
  try {
    await work();
  } finally {
    button.ariaBusy = null;
    button.classList.remove('is-busy');
  }
}
