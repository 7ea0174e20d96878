const editEvents = ['beforeinput', 'input'];

/**
 * Gives what was just typed another form. The browser's own editing does so, in the place of the typing itself: a value
 * that is merely written leaves the field with a history of texts that are gone, and undoing would garble the new one.
 */
export function rewriteTyped(el: HTMLInputElement, event: Event, next: string, caret: number): void {
  if (isComposing(event)) {
    // Another text now would cut the composition off in the middle of a word.
    el.addEventListener('compositionend', tellComposed, { once: true });
  } else if (el.value !== next) {
    if (isTyping(event)) unheard(() => typeAgain(el, next));
    if (el.value !== next) el.value = next;
    placeCaret(el, caret);
  } else if (isHistory(event)) {
    // What an undone step replaced comes back selected, and the next key would take it away.
    placeCaret(el, el.selectionEnd ?? 0);
  }
}

export function typeText(text: string): void {
  document.execCommand(text ? 'insertText' : 'delete', false, text);
}

/** The browser tells of no input after a composition. */
function tellComposed({ target }: Event): void {
  target?.dispatchEvent(new InputEvent('input', { inputType: 'insertCompositionText', bubbles: true, composed: true }));
}

function typeAgain(el: HTMLInputElement, next: string): void {
  document.execCommand('undo');
  const before = el.value;
  if (before === next) return;
  if (el.selectionStart === null) {
    el.select();
    return typeText(next);
  }
  // Up to where the caret stood: there it comes back when this step is undone.
  const caret = el.selectionEnd ?? 0;
  let start = 0;
  while (start < before.length && before[start] === next[start]) start++;
  let [end, nextEnd] = [before.length, next.length];
  while (end > Math.max(start, caret) && nextEnd > start && before[end - 1] === next[nextEnd - 1]) [end, nextEnd] = [end - 1, nextEnd - 1];
  el.setSelectionRange(start, end);
  typeText(next.slice(start, nextEnd));
}

/** Nobody is to hear of the texts in between. */
function unheard(edit: () => void): void {
  const silence = (event: Event) => event.stopImmediatePropagation();
  for (const type of editEvents) window.addEventListener(type, silence, { capture: true });
  edit();
  for (const type of editEvents) window.removeEventListener(type, silence, { capture: true });
}

function placeCaret(el: HTMLInputElement, caret: number): void {
  if (el.selectionStart !== null) el.setSelectionRange(caret, caret);
}

/** By a person, in this field: other changes are no step in the browser's history. */
function isTyping(event: Event): boolean {
  return event instanceof InputEvent && event.inputType !== '' && !isHistory(event);
}

function isComposing(event: Event): boolean {
  return event instanceof InputEvent && event.isComposing;
}

function isHistory(event: Event): boolean {
  return event instanceof InputEvent && event.inputType.startsWith('history');
}
