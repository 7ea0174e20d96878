/** The browser takes it from a disabled control only with the next frame. */
const isFocusLost = () => document.activeElement === document.body || document.activeElement?.matches(':disabled');

/** A control that is disabled for a while loses the focus. Afterwards it has it again, or the first of these that can. */
export async function keepFocus<Result>(work: () => Promise<Result>, ...others: string[]): Promise<Result> {
  const { activeElement } = document;
  const result = await work();
  if (activeElement === document.body) return result;
  for (const element of [activeElement, ...others.map((id) => document.getElementById(id))])
    if (isFocusLost() && element instanceof HTMLElement) element.focus({ preventScroll: true });
  return result;
}
