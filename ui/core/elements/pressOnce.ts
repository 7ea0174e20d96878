/** Where holding the key writes on and on, or scrolls. */
const goesOnWith: Record<string, string> = {
  Enter: 'textarea',
  ' ': 'textarea, input:not([type=checkbox], [type=radio], [type=button], [type=submit]), body, article, [role=group], [role=region]',
};

/**
 * One press is one deed. While Enter is held, the browser presses again and again, and then presses whatever the first
 * press has given the focus to: the next row, the next question, the next list and what it offers.
 */
function dropHeldKey(event: KeyboardEvent): void {
  const [place] = event.composedPath();
  const goesOn = goesOnWith[event.key];
  if (!event.repeat || !goesOn || (place instanceof Element && place.matches(goesOn))) return;
  event.preventDefault();
  event.stopPropagation();
}

const openers = '[aria-haspopup]:not(input), button[aria-expanded], [role=button][aria-expanded]';

/** A double click on what opens a list, a menu or a panel means one, or it would close what it has just opened. */
function dropSecondClick(event: MouseEvent): void {
  const [place] = event.composedPath();
  if (event.detail <= 1 || !(place instanceof Element) || !place.closest(openers)) return;
  event.preventDefault();
  event.stopPropagation();
}

window.addEventListener('keydown', dropHeldKey, { capture: true });
for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, dropSecondClick, { capture: true });
