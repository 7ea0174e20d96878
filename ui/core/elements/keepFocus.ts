/** A control that is disabled for a while loses the focus. Afterwards it has it again, or the first of these that can. */
export async function keepFocus<Result>(work: () => Promise<Result>, ...others: string[]): Promise<Result> {
  const { activeElement } = document;
  const result = await work();
  if (activeElement === document.body) return result;
  for (const element of [activeElement, ...others.map((id) => document.getElementById(id))])
    if (document.activeElement === document.body && element instanceof HTMLElement) element.focus({ preventScroll: true });
  return result;
}
