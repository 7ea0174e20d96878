import { WindowDragging } from '#containers/investment-bar/windowDragging';
import { keepTabInside } from '#containers/shared-ui/dialogKeyboard';
import { Platform } from '#core/constants';

interface Actions {
  /** By the id of the pressed button. */
  press: Record<string, () => unknown>;
  next(): unknown;
  previous(): unknown;
  /** `anew` when it may have left the window. */
  place(options?: { anew: boolean }): void;
}

const dragArea = () => document.getElementById('productTourDragArea')!;

/**
 * Takes every click and key while a tour is on show. The workspace below would take a click on the tour for one beside
 * its open menus, and its dialogs would pull the focus back.
 */
export class TourInput {
  private listening: AbortController | null = null;
  /** The tour covers the top bar, and the window can be moved all the same. */
  private dragging: WindowDragging | null = null;

  constructor(
    private readonly layer: () => HTMLElement,
    private readonly actions: Actions,
  ) {}

  listen(): void {
    if (this.listening) return;
    this.listening = new AbortController();
    this.dragging = new WindowDragging(dragArea());
    const { signal } = this.listening;
    const early = { signal, capture: true };
    window.addEventListener('keydown', (event) => this.pressKey(event), early);
    window.addEventListener('click', (event) => this.click(event), early);
    for (const type of ['pointerdown', 'mousedown', 'mousemove'] as const)
      window.addEventListener(type, (event) => this.hold(event), early);
    window.addEventListener('resize', () => this.actions.place({ anew: true }), early);
    window.addEventListener('scroll', () => this.actions.place(), { ...early, passive: true });
  }

  stop(): void {
    this.listening?.abort();
    this.dragging?.destroy();
    this.listening = this.dragging = null;
  }

  /** "No Connection" puts the tour itself out of reach. One that loads is so by its own, and takes the keys all the same. */
  private get isReachable(): boolean {
    return !this.layer().parentElement?.closest('[inert]');
  }

  private click(event: MouseEvent): void {
    if (!this.hold(event) || !(event.target instanceof Element)) return;
    const button = event.target.closest('button');
    if (button && button.ariaDisabled !== 'true') void this.actions.press[button.id]?.();
  }

  private hold(event: MouseEvent): boolean {
    const isOnTour = event.target instanceof Element && this.layer().contains(event.target);
    if (isOnTour && event.target !== dragArea()) event.stopImmediatePropagation();
    return isOnTour;
  }

  private pressKey(event: KeyboardEvent): void {
    if (!this.isReachable || event.isComposing) return;
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
    const isPlain = !altKey && !ctrlKey && !metaKey && !shiftKey;
    const isStep = isPlain && (key === 'ArrowRight' || key === 'ArrowLeft');
    // While the tour loads, the focus may still be on something behind it.
    const isBehind = (key === 'Enter' || key === ' ') && !this.layer().contains(event.target as Node);
    if (key === 'Escape' || isStep || isBehind || isForBrowser(event)) event.preventDefault();
    if (key === 'Tab') keepTabInside(this.layer(), event);
    // A held key would run through all the steps and out of the tour.
    if (isStep && !event.repeat) void (key === 'ArrowRight' ? this.actions.next() : this.actions.previous());
    event.stopImmediatePropagation();
  }
}

/** Tabs, printing, its own search: the window keeps these from the browser, but hears of no key during a tour. */
function isForBrowser({ key, code, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (/^F([1-9]|1[0-2])$/.test(key)) return true;
  if (!altKey && !ctrlKey && !metaKey) return false;
  // Where a keyboard writes Greek or Cyrillic, the key's place counts.
  const letter = key > '~' ? code.replace('Key', '') : key.toUpperCase();
  const isCopying = !shiftKey && (letter === 'C' || letter === 'INSERT');
  return !isCopying && !(Platform.OS === 'macOS' && metaKey && (letter === 'Q' || letter === 'H'));
}
