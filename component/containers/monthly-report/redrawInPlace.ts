/**
 * Runs a draw callback and puts back what the reader had: open steps, focus and scroll position.
 * Steps are matched by data-step, as drawing may replace the elements.
 */
const stepsIn = (body: HTMLElement) => [...body.querySelectorAll<HTMLDetailsElement>('.monthlyReportStep')];

/** Somebody may be reading: what was open stays open, and nothing moves. */
export function redrawInPlace(body: HTMLElement, draw: () => void): void {
  const { scrollTop } = body;
  const before = stepsIn(body);
  const isOpen = new Map(before.map((step) => [step.dataset.step, step.open]));
  const focused = before.find((step) => step.contains(document.activeElement))?.dataset.step;
  draw();
  for (const step of stepsIn(body)) {
    // A step new to this drawing keeps its own default.
    step.open = isOpen.get(step.dataset.step) ?? step.open;
    if (focused !== undefined && step.dataset.step === focused) step.querySelector('summary')?.focus({ preventScroll: true });
  }
  body.scrollTop = scrollTop;
}
