import { UiElement } from '#core/elements/element';

const messageOf = (field: HTMLElement | null | undefined) => field?.closest('.field')?.querySelector('.field-error');

/** Rings a field that can't be taken as it stands, and says below it what to do. */
export function refuseField(id: string, text: string, focusId = id): void {
  const { el } = UiElement.getId(id).invalidInput();
  const message = messageOf(el);
  if (message) message.textContent = text;
  document.getElementById(focusId)?.focus();
}

/** A message has done its work once the user changes something beside it. */
export function clearMessage({ type, target }: Event): void {
  // A text field tells of its change once more when it is left, perhaps for the field that the message is about.
  if (type === 'change' && target instanceof HTMLInputElement) return;
  const message = target instanceof HTMLElement && messageOf(target);
  if (message) message.textContent = '';
}
