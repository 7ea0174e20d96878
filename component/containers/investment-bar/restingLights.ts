const REST_AFTER_MS = 20_000;
const signsOfLife = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'focus'];

/** Lights that pulse keep the processor drawing, so they stand still while nobody is at the window. */
export function restWhileUnattended(lights: HTMLElement): () => void {
  const listening = new AbortController();
  let timer: number | undefined;
  const attend = (): void => {
    window.clearTimeout(timer);
    timer = window.setTimeout(() => lights.toggleAttribute('data-resting', true), REST_AFTER_MS);
    lights.toggleAttribute('data-resting', false);
  };
  for (const type of signsOfLife) window.addEventListener(type, attend, { capture: true, passive: true, signal: listening.signal });
  attend();
  return () => {
    listening.abort();
    window.clearTimeout(timer);
  };
}
