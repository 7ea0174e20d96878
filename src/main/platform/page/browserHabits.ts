import { isEditable } from './contextMenu.ts';

const isMac = navigator.platform.startsWith('Mac');

/** With these the browser edits text: its part in them is welcome. */
const EDITING_KEYS = /^([ACVXZ]|Arrow.*|Backspace|Delete|End|Enter|Home|Insert)$/;
/** With Shift the others mean something else to a browser: its tabs, its developer tools, its stored data. */
const SHIFTED_EDITING_KEYS = /^([VZ]|Arrow.*|End|Enter|Home|Insert)$/;
/** Hiding and ending an application, which macOS has for all of them. */
const SYSTEM_KEYS = /^[HQ]$/;
const BROWSER_KEYS = /^(F([1-9]|1[0-2])|BrowserBack|BrowserForward|BrowserHome|BrowserRefresh|BrowserSearch)$/;

/** An application window knows no tabs, no printing, no zoom and no way back; the page itself sees every key first. */
export function leaveOutBrowserHabits(): void {
  addEventListener('keydown', (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });
  // Copying and pasting are what its menu is good for here.
  addEventListener('contextmenu', (event) => {
    if (!isEditable(event) && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
  refuseWheelZoom();
}

function isBrowserKey(event: KeyboardEvent): boolean {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
  // The key that opens a menu, and the one that writes a letter's third sign.
  if ((key === 'F10' && shiftKey) || event.getModifierState('AltGraph')) return false;
  // With Shift, Escape opens the browser's list of processes.
  if (BROWSER_KEYS.test(key) || (key === 'Escape' && shiftKey)) return true;
  // On macOS the caret moves with Alt and with Control.
  if (isMac ? !metaKey : !altKey && !ctrlKey && !metaKey) return false;
  if (altKey && !ctrlKey && !metaKey) return /^(ArrowLeft|ArrowRight|Home)$/.test(key);
  const latinKey = latinKeyOf(event);
  if (isMac && SYSTEM_KEYS.test(latinKey)) return false;
  // Does again what was undone, but shows the browser's history on macOS.
  if (latinKey === 'Y') return isMac || shiftKey;
  return !(shiftKey ? SHIFTED_EDITING_KEYS : EDITING_KEYS).test(latinKey);
}

/** Where a keyboard writes Greek or Cyrillic, the browser goes by the key's place. */
function latinKeyOf({ code, key }: KeyboardEvent): string {
  if (key.length > 1) return key;
  return key > '~' && code.startsWith('Key') ? code.slice('Key'.length) : key.toUpperCase();
}

/** Only while the key is down: scrolling would wait for a listener that may refuse it. */
function refuseWheelZoom(): void {
  const refuse = (event: WheelEvent): void => {
    if (event.ctrlKey) event.preventDefault();
  };
  addEventListener('keydown', ({ key }) => key === 'Control' && addEventListener('wheel', refuse, { passive: false }));
  addEventListener('keyup', ({ key }) => key === 'Control' && removeEventListener('wheel', refuse));
  addEventListener('blur', () => removeEventListener('wheel', refuse));
}

/** The desktop is asked about every request for a document; these moves make none. */
export function refuseUnseenMoves(): void {
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination } = event as Event & { destination: { url: string; sameDocument: boolean } };
    if (!destination.sameDocument && !/^https?:/.test(destination.url)) event.preventDefault();
  });
}
