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
