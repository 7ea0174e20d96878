import { typeText } from '#core/elements/typedText';
import { isActive } from './focusMarks';

/** For a field whose text is there to be replaced: a first click means all of it, later ones set the caret. */
export function selectAtFirstPress(field: HTMLInputElement, signal?: AbortSignal, isFirst = () => !isActive(field)): void {
  let isFirstPress = false;
  const isMarked = () => field.selectionStart !== field.selectionEnd;
  const press = () => {
    isFirstPress = isFirst();
    if (!isFirstPress) return;
    // What was marked when the field was left comes back with the focus, and a click on it ends as a caret.
    field.focus();
    getSelection()?.removeAllRanges();
  };
  field.addEventListener('mousedown', press, { signal });
  field.addEventListener('click', () => isFirstPress && !isMarked() && field.select(), { signal });
}

/**
 * A copied value takes the place of the old one. Left to the browser, blanks around it would count, and cost it its
 * last characters. `write` gives a whole value the form it has in the field, and an empty text for anything else.
 */
export function pasteWhole(field: HTMLInputElement, write: (text: string) => string, signal: AbortSignal): void {
  const paste = (event: ClipboardEvent) => {
    const text = write(event.clipboardData?.getData('text/plain') ?? '');
    if (!text) return;
    event.preventDefault();
    field.select();
    typeText(text);
  };
  field.addEventListener('paste', paste, { signal });
}

/**
 * Whether what was just typed may be written out in full: only behind the last character. Anywhere else the next
 * character belongs beside the last one, and what was deleted or undone would come back.
 */
export function isTypedAtEnd(field: HTMLInputElement, event: Event): boolean {
  return field.selectionStart === field.value.length && !/^(delete|history)/.test((event as InputEvent).inputType ?? '');
}
