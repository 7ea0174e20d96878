import { AnchorWatch } from '#containers/shared-ui/floating/anchorWatch';
import { placePanel, type Size } from '#containers/shared-ui/floating/placement';
import { UiEvents } from '#core/elements/uiEvents';
import { reducedMotion } from '#core/motion/motion';

interface OpenMenu {
  anchor: HTMLElement;
  menu: HTMLElement;
  watch: AnchorWatch;
  listening: AbortController;
}

const FADE_MS = 100;

/** What differs from list to list. */
interface RowMenuOptions {
  items: string;
  leaveDistance: number;
  minHeight: number;
  /** What else floats beside the menu. */
  submenu?: string;
  opened?(menu: HTMLElement, signal: AbortSignal): void;
  placed?(menu: HTMLElement, viewport: Size): void;
  /** Keys that mean something else in this menu; the others walk through its items. */
  actionOf?(key: string, menu: HTMLElement): (() => void) | undefined;
  closed?(menu: HTMLElement): void;
}

/** The menus of a list's rows, each right behind its button; one is open at a time. They may hold fields besides their items. */
export class RowMenu {
  #open: OpenMenu | null = null;
  readonly #options: RowMenuOptions;

  constructor(options: Partial<RowMenuOptions> = {}) {
    this.#options = { items: 'input, .menu-item:enabled', leaveDistance: 80, minHeight: 140, ...options };
  }

  toggle(anchor: HTMLElement, isByPointer: boolean): void {
    if (this.#open?.anchor === anchor) return this.close();
    this.close();
    const menu = anchor.nextElementSibling;
    if (!(menu instanceof HTMLElement)) return;
    const watch = new AnchorWatch({
      anchors: [anchor],
      onMove: (box, viewport) => this.#place(box, viewport),
      onLost: () => this.close(),
    });
    const listening = new AbortController();
    this.#open = { anchor, menu, watch, listening };
    anchor.ariaExpanded = 'true';
    menu.showPopover();
    watch.start();
    if (!reducedMotion.matches) menu.animate({ opacity: [0, 1] }, FADE_MS);

    const { signal } = listening;
    this.#options.opened?.(menu, signal);
    menu.addEventListener('keydown', (event) => this.#followKey(event), { signal });
    const closeFromOutside = ({ target }: Event) =>
      target instanceof Node && !menu.contains(target) && !anchor.contains(target) && this.close();
    document.addEventListener('pointerdown', closeFromOutside, { signal, capture: true });
    document.addEventListener('focusin', closeFromOutside, { signal });
    this.#items()[0]?.focus({ preventScroll: true });
    if (!isByPointer) return;
    const { submenu, leaveDistance } = this.#options;
    const around = [anchor, menu, ...(submenu ? [menu.querySelector(submenu)] : [])];
    UiEvents.mouseOutDistance(around, () => this.#open?.menu === menu && this.close(), leaveDistance);
  }

  /** The focus goes back to where it came from. */
  close(): void {
    if (!this.#open) return;
    const { anchor, menu, watch, listening } = this.#open;
    const hadFocus = menu.contains(document.activeElement);
    this.#open = null;
    listening.abort();
    watch.stop();
    anchor.ariaExpanded = 'false';
    if (menu.isConnected) menu.hidePopover();
    this.#options.closed?.(menu);
    if (hadFocus) anchor.focus({ preventScroll: true });
  }

  #place(anchor: DOMRect, viewport: Size): void {
    const { menu } = this.#open!;
    const size = { width: menu.offsetWidth, height: menu.scrollHeight + 2 };
    const { left, top, height, opensUpward } = placePanel({
      anchor,
      viewport,
      size,
      gap: 10,
      minHeight: this.#options.minHeight,
      maxHeight: size.height,
      alignment: 'right',
    });
    menu.dataset.position = opensUpward ? 'top' : 'bottom';
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${height}px` });
    this.#options.placed?.(menu, viewport);
  }

  #items(): HTMLElement[] {
    return [...(this.#open?.menu.querySelectorAll<HTMLElement>(this.#options.items) ?? [])];
  }

  #followKey(event: KeyboardEvent): void {
    const items = this.#items();
    const isTyping = event.target instanceof HTMLInputElement;
    const hasFields = items.some((item) => item instanceof HTMLInputElement);
    const place = items.indexOf(document.activeElement as HTMLElement);
    const actions: Record<string, (() => void) | undefined> = {
      ArrowDown: () => items[(place + 1) % items.length].focus(),
      ArrowUp: () => items.at((place > 0 ? place : items.length) - 1)!.focus(),
      Home: isTyping ? undefined : () => items[0].focus(),
      End: isTyping ? undefined : () => items.at(-1)!.focus(),
      Escape: () => this.close(),
      // To the buttons of the fields; further on, the menu closes by itself.
      Tab: hasFields ? undefined : () => this.close(),
    };
    const action = this.#options.actionOf?.(event.key, this.#open!.menu) ?? actions[event.key];
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }
}
