/** Runs the work of a button once at a time, so that a second click can't send it again. */
export async function whileBusy(target: string | HTMLElement, work: () => Promise<unknown>): Promise<void> {
  const button = typeof target === 'string' ? document.getElementById(target) : target;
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
