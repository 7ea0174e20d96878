interface Place {
  word: string;
  /** Selects the word again; false when it has gone. */
  select(): boolean;
}

interface Range {
  start: number;
  end: number;
}

/** The word that a menu was asked for; the right click has put the caret there. */
export class WordAtCaret {
  private place: Place | null = null;

  /** Empty where no prose is written. */
  find(event: MouseEvent): string {
    const [target] = event.composedPath();
    this.place = null;
    if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) this.place = findInField(target);
    else if (target instanceof HTMLElement && target.isContentEditable) this.place = findInText(target);
    return this.place?.word ?? '';
  }

  /** As typing would do it: one step to undo, with the events of every input. */
  replace(text: string): void {
    if (this.place?.select()) document.execCommand('insertText', false, text);
    this.place = null;
  }
}

function findInField(field: HTMLInputElement | HTMLTextAreaElement): Place | null {
  const { selectionStart, selectionEnd } = field;
  // Some kinds of input have no caret to ask for, and no prose either.
  if (!field.spellcheck || field.type === 'password' || selectionStart === null || selectionEnd === null) return null;
  const range = wordAround(field.value, { start: selectionStart, end: selectionEnd });
  if (!range) return null;
  const word = field.value.slice(range.start, range.end);
  const select = (): boolean => {
    if (!field.isConnected || field.value.slice(range.start, range.end) !== word) return false;
    field.focus({ preventScroll: true });
    field.setSelectionRange(range.start, range.end);
    return true;
  };
  return { word, select };
}

function findInText(element: HTMLElement): Place | null {
  const selection = getSelection();
  const node = selection?.anchorNode;
  if (!element.spellcheck || !(node instanceof Text) || node !== selection?.focusNode) return null;
  const [start, end] = [selection.anchorOffset, selection.focusOffset].sort((one, other) => one - other) as [number, number];
  const range = wordAround(node.data, { start, end });
  if (!range) return null;
  const word = node.data.slice(range.start, range.end);
  const select = (): boolean => {
    if (!node.isConnected || node.data.slice(range.start, range.end) !== word) return false;
    element.focus({ preventScroll: true });
    selection.setBaseAndExtent(node, range.start, node, range.end);
    return true;
  };
  return { word, select };
}

const BEFORE = /[\p{L}\p{M}\p{N}'’._@]*$/u;
const AFTER = /^[\p{L}\p{M}\p{N}'’._@]*/u;

/** Null for what is no word: amounts, references, addresses. */
export function wordAround(text: string, { start, end }: Range): Range | null {
  const before = BEFORE.exec(text.slice(0, start))?.[0] ?? '';
  const after = AFTER.exec(text.slice(end))?.[0] ?? '';
  const whole = before + text.slice(start, end) + after;
  const [, leading = '', word = ''] = /^(['’._]*)(.*?)['’._]*$/su.exec(whole) ?? [];
  if (!/^[\p{L}\p{M}'’]+$/u.test(word)) return null;
  const first = start - before.length + leading.length;
  return { start: first, end: first + word.length };
}
