/** Keys with which text is edited: the browser's part in these is welcome. */
const EDITING_KEYS = /^([acvxyz]|Arrow.*|Backspace|Delete|End|Enter|Home|Insert)$/i;
const BROWSER_KEYS = /^(F([1-9]|1[0-2])|BrowserBack|BrowserForward|BrowserHome|BrowserRefresh|BrowserSearch)$/;

/** An application window knows no tabs, no printing, no zoom and no way back; the page itself sees every key first. */
export function leaveOutBrowserHabits(): void {
  addEventListener('keydown', (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });
  addEventListener('contextmenu', (event) => {
    if (!isForText(event)) event.preventDefault();
  });
  refuseWheelZoom();
}

function isBrowserKey({ key, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (BROWSER_KEYS.test(key)) return true;
  if (altKey && !ctrlKey && !metaKey) return /^(ArrowLeft|ArrowRight|Home)$/.test(key);
  return (ctrlKey || metaKey) && !EDITING_KEYS.test(key);
}

/** Copying, pasting and spelling are what a menu is good for here. */
function isForText(event: MouseEvent): boolean {
  const [target] = event.composedPath();
  const isEditable = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
  return isEditable || getSelection()?.isCollapsed === false;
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
