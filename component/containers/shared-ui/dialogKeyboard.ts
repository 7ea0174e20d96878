import { isByKeyboard } from './control/focusMarks';

const fields = 'button:enabled, input:enabled, select:enabled, textarea:enabled';
/** Their tab stops lie in trees of their own. */
const controls = ':is(custom-select, custom-date, custom-colour-picker):not([disabled])';
const tabStops = `:is(a[href], summary, [tabindex], ${fields}, ${controls}):not([tabindex="-1"])`;

const stopsIn = (element: HTMLElement) =>
  Array.from(element.querySelectorAll<HTMLElement>(tabStops)).filter((stop) => stop.checkVisibility());

/** Then the browser finds the next place by itself. */
function staysInside(element: HTMLElement, { shiftKey }: KeyboardEvent): boolean {
  const { activeElement } = element.getRootNode() as Document | ShadowRoot;
  const onward = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  return element.contains(activeElement) && stopsIn(element).some((stop) => activeElement!.compareDocumentPosition(stop) & onward);
}

/** Lets Tab go round inside an element, which may stand in a shadow tree. */
export function keepTabInside(element: HTMLElement, event: KeyboardEvent): void {
  if (staysInside(element, event)) return;
  event.preventDefault();
  stopsIn(element)
    .at(event.shiftKey ? -1 : 0)
    ?.focus();
}

/**
 * Closes a panel that Tab leads out of, so that nobody goes on behind it. `close` gives the focus to the panel's opener,
 * and Tab goes on from there. To be asked at the document: the keys of an open list in the panel come from elsewhere.
 */
export function closeBehindTab(panel: HTMLElement, event: KeyboardEvent, close: () => void): void {
  if (event.key !== 'Tab' || event.defaultPrevented || !panel.contains(document.activeElement) || staysInside(panel, event)) return;
  close();
  if (event.shiftKey) event.preventDefault();
}

/** Gives the focus back. A ring around a whole area, such as the ledger, is for those who go there themselves. */
export function giveFocus(element: HTMLElement, options: FocusOptions = {}): void {
  const isArea = element.matches('[role=group], [role=region], [role=img]');
  element.focus(isArea ? { ...options, focusVisible: false } : options);
}

/** What opened a dialog may be disabled or hidden by the time it closes: its neighbour has the focus then. */
export function focusNear(element: HTMLElement): void {
  giveFocus(element);
  const { parentElement } = element;
  if (parentElement && element !== document.body && document.activeElement === document.body) stopsIn(parentElement)[0]?.focus();
}

/**
 * A shortcut opens things from nowhere: whoever leaves them by keyboard goes on at the ledger, and not behind their place
 * in the page.
 */
export function startAtLedger(): void {
  const ledger = document.getElementById('transactionContent');
  if (ledger && document.activeElement === document.body && isByKeyboard()) giveFocus(ledger, { preventScroll: true });
}

/** The topmost comes last; it alone takes keys. */
const holders: DialogKeyboard[] = [];

/** The dialog that has the keys now. */
export const topDialog = (): HTMLElement | null => holders.at(-1)?.dialog ?? null;

/** Keeps the focus in a dialog that covers the page, and gives it back afterwards. */
export class DialogKeyboard {
  dialog: HTMLElement | null = null;
  private returnFocus: Element | null = null;
  private listening = new AbortController();

  /** Without `onEscape` the key does nothing, here and in what lies below. */
  constructor(private readonly onEscape: () => void = () => {}) {}

  take(dialog: HTMLElement, first: HTMLElement | null): void {
    if (this.dialog) return;
    this.dialog = dialog;
    this.returnFocus = document.activeElement;
    this.listening = new AbortController();
    holders.push(this);
    // Ahead of whatever lies below, which may close at the same key.
    document.addEventListener('keydown', (event) => this.hold(event), { capture: true, signal: this.listening.signal });
    requestAnimationFrame(() => this.dialog && first?.focus());
  }

  /** Call it before the dialog is hidden. */
  release(): void {
    if (!this.dialog) return;
    this.listening.abort();
    const { dialog, returnFocus } = this;
    const above = holders[holders.indexOf(this) + 1];
    holders.splice(holders.indexOf(this), 1);
    this.dialog = null;
    const hasFocus = dialog.contains(document.activeElement);
    // A shortcut may close it below another one, which keeps the focus. What opened that from here goes with it.
    if (above && dialog.contains(above.returnFocus)) above.returnFocus = returnFocus;
    if (above && !hasFocus) return;
    if (hasFocus) (document.activeElement as HTMLElement).blur();
    if (returnFocus instanceof HTMLElement) focusNear(returnFocus);
    if (holders.length === 0) startAtLedger();
  }

  private hold(event: KeyboardEvent): void {
    // Below the settings it can be neither seen nor reached.
    if (event.defaultPrevented || !this.dialog || holders.at(-1) !== this || this.dialog.closest('[inert]')) return;
    // Manual Entry and the search stand beside other forms, and have their own keys.
    if (document.activeElement?.closest('input-ledger-container, tool-bar-container')) return;
    if (event.key === 'Tab') keepTabInside(this.dialog, event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    this.onEscape();
  }
}
