/*
 * Cancels the browser's own menu and posts where it was asked for, whether text can be edited
 * there and which word lies at that place.
 */
import type { FromPage } from '../wire.ts';
import type { WordAtCaret } from './wordAtCaret.ts';

/** The workspace draws its own menu, so the browser's is never shown. */
export function reportContextMenus(post: (message: FromPage) => void, wordAtCaret: WordAtCaret): void {
  const report = (event: MouseEvent): void => {
    event.preventDefault();
    post({ kind: 'context-menu', x: event.clientX, y: event.clientY, isEditable: isEditable(event), word: wordAtCaret.find(event) });
  };
  addEventListener('contextmenu', report, { capture: true });
}

const TEXT_FIELDS =
  'textarea, input:not([type=button], [type=checkbox], [type=color], [type=file], [type=image], [type=radio], [type=range], [type=reset], [type=submit])';

export function isEditable(event: Event): boolean {
  // The path starts at the innermost element, even inside an open shadow tree, where the event's
  // own target would show a window listener only the host.
  const [target] = event.composedPath();
  if (!(target instanceof HTMLElement)) return false;
  return target.isContentEditable || (target.matches(TEXT_FIELDS) && target.matches(':read-write'));
}
