import { unmarkField } from './invalidFields';
import { ListenerRegistry } from './listeners';
import { endRing, ringInRed } from './warningRing';

const note = Object.assign(document.createElement('p'), { className: 'field-note', role: 'alert', popover: 'manual' });
let noted: HTMLElement | undefined;

/** A field that is gone, or hidden with its form, takes its note along. */
const fieldSize = new ResizeObserver(([{ target }]) => {
  if (target.getClientRects().length === 0) removeNote();
});

/** A note lies above everything, also above what is opened over its form: that takes the focus. */
document.addEventListener('focusin', ({ target }) => {
  if (noted) note.togglePopover(note.parentElement!.contains(target as Node));
});

const groupOf = (el: HTMLElement) => el.closest('.field') ?? el;
const lineOf = (el: HTMLElement) => groupOf(el).querySelector('.field-error');

/** Rings the field and says what to do until something is typed: in the form's own line for it, or in a note below the field. */
export function showProblem(el: HTMLElement, problem: string): void {
  unmarkField(el);
  ringInRed(el);
  el.ariaInvalid = 'true';
  ListenerRegistry.upsertListener(el, 'input', 'fieldProblem', () => clearProblem(el));
  const line = lineOf(el);
  if (line) line.textContent = problem;
  else placeNote(el, problem);
}

export function clearProblem(el: HTMLElement): void {
  endRing(el);
  for (const each of [el, ...groupOf(el).querySelectorAll('[aria-invalid]')]) each.ariaInvalid = null;
  const line = lineOf(el);
  if (line) line.textContent = '';
  if (el === noted) removeNote();
}

function placeNote(el: HTMLElement, problem: string): void {
  removeNote();
  noted = el;
  el.style.setProperty('anchor-name', '--field-with-problem');
  note.textContent = problem;
  // What lies outside an open dialog isn't read out.
  (el.closest('dialog, [role=dialog], [role=main]') ?? document.body).append(note);
  note.showPopover();
  fieldSize.observe(el);
}

function removeNote(): void {
  note.remove();
  fieldSize.disconnect();
  noted?.style.removeProperty('anchor-name');
  noted = undefined;
}
