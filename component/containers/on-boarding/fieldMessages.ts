import { clearProblem, showProblem } from '#core/elements/fieldProblem';

/** Rings a field that can't be taken as it stands, and says below it what to do. */
export function refuseField(id: string, text: string, focusId = id): void {
  const el = document.getElementById(id);
  if (el) showProblem(el, text);
  document.getElementById(focusId)?.focus();
}

/** A message has done its work once the user changes something beside it. */
export function clearMessage({ type, target }: Event): void {
  // A text field tells of its change once more when it is left, perhaps for the field that the message is about.
  if (type === 'change' && target instanceof HTMLInputElement) return;
  if (target instanceof HTMLElement) clearProblem(target);
}
