interface Place {
  element: HTMLElement;
  word: string;
  /** What stands there now. */
  read(): string;
  select(): void;
}

interface Span {
  start: number;
  end: number;
}

/** The word that a menu was asked for; the right click has put the caret there. */
export class WordAtCaret {
  private place: Place | null = null;

  /** Empty where no prose is written. */
  find(event: MouseEvent): string {
    const [target] = event.composedPath();
    this.place = target instanceof HTMLElement && target.spellcheck ? findPlace(target) : null;
    return this.place?.word ?? '';
  }

  /** As the browser's own menu does it: one step to undo, with the events of every input. */
  replace(data: string): void {
    const { place } = this;
    this.place = null;
    if (!place?.element.isConnected || place.read() !== place.word) return;
    place.element.focus({ preventScroll: true });
    place.select();
    const announcement = { inputType: 'insertReplacementText', data, bubbles: true, cancelable: true, composed: true };
    if (place.element.dispatchEvent(new InputEvent('beforeinput', announcement))) document.execCommand('insertText', false, data);
  }
}

function findPlace(element: HTMLElement): Place | null {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) return findInField(element);
  return element.isContentEditable ? findInText(element) : null;
}

function findInField(element: HTMLInputElement | HTMLTextAreaElement): Place | null {
  const { selectionStart: start, selectionEnd: end, value } = element;
  // Some kinds of input have no caret to ask for, and no prose either.
  if (element.type === 'password' || start === null || end === null) return null;
  const span = wordAround(value, { start, end });
  if (!span) return null;
  const read = (): string => element.value.slice(span.start, span.end);
  return { element, word: read(), read, select: () => element.setSelectionRange(span.start, span.end) };
}

function findInText(element: HTMLElement): Place | null {
  const selection = getSelection();
  const node = selection?.anchorNode;
  if (!(node instanceof Text) || node !== selection?.focusNode) return null;
  const { anchorOffset, focusOffset } = selection;
  const span = wordAround(node.data, { start: Math.min(anchorOffset, focusOffset), end: Math.max(anchorOffset, focusOffset) });
  if (!span) return null;
  const read = (): string => node.data.slice(span.start, span.end);
  return { element, word: read(), read, select: () => selection.setBaseAndExtent(node, span.start, node, span.end) };
}

const BEFORE = /[\p{L}\p{M}\p{N}'’._@]*$/u;
const AFTER = /^[\p{L}\p{M}\p{N}'’._@]*/u;

/** Null for what is no word to the browser either: amounts, references, addresses, other scripts. */
export function wordAround(text: string, { start, end }: Span): Span | null {
  const before = BEFORE.exec(text.slice(0, start))?.[0] ?? '';
  const after = AFTER.exec(text.slice(end))?.[0] ?? '';
  const [, leading = '', word = ''] = /^(['’._]*)(.*?)['’._]*$/su.exec(before + text.slice(start, end) + after) ?? [];
  if (!/^[\p{Script=Latin}\p{M}'’]+$/u.test(word)) return null;
  const first = start - before.length + leading.length;
  return { start: first, end: first + word.length };
}
