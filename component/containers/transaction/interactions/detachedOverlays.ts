import { closeBehindTab } from '#containers/shared-ui/dialogKeyboard';

type OverlayType = 'menu' | 'dpa-hover' | 'subscription-hover';

interface Overlay {
  /** The element it belongs to. */
  anchor: HTMLElement;
  copy: HTMLElement;
  type: OverlayType;
  /** How far down the window the anchor stood. */
  top: number;
}

const margin = 12;
const leastRoomAbove = 120;

const fadeDuration = (type: OverlayType): number => (type === 'menu' ? 120 : 150);

/**
 * Shows a row's menu or a badge's card as a copy above the page, where the
 * scrolling list can't cut it off. One at a time. The copy keeps its classes and
 * attributes, so the page's delegated clicks work on it.
 */
export class DetachedOverlays {
  #root: HTMLElement | null = null;
  #active: Overlay | null = null;
  #isReturningFocus = false;

  get active(): Readonly<Overlay> | null {
    return this.#active;
  }

  /** True while focus goes back to a badge, which must not open its card again. */
  get isReturningFocus(): boolean {
    return this.#isReturningFocus;
  }

  showDetachedOverlay({
    anchor,
    source,
    type,
    gap = 10,
  }: {
    anchor: HTMLElement;
    source: HTMLElement;
    type: OverlayType;
    gap?: number;
  }): HTMLElement {
    this.hideDetachedOverlay();
    const copy = source.cloneNode(true) as HTMLElement;
    copy.classList.add('transactionDetachedOverlay');
    copy.style.display = 'block';
    this.#ensureRoot().append(copy);
    const box = anchor.getBoundingClientRect();
    const { left, top } = placeBeside(box, copy.getBoundingClientRect(), gap);
    Object.assign(copy.style, { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` });
    copy.animate({ opacity: [0, 1] }, { duration: fadeDuration(type), easing: 'ease-out' });
    anchor.classList.add('detachedOverlayActive');
    if (anchor.hasAttribute('aria-expanded')) anchor.setAttribute('aria-expanded', 'true');
    this.#active = { anchor, copy, type, top: box.top };
    return copy;
  }

  hideDetachedOverlay(type?: OverlayType): void {
    const overlay = this.#active;
    if (!overlay || (type && overlay.type !== type)) return;
    this.#active = null;
    const { anchor, copy } = overlay;
    const hadFocus = copy.contains(document.activeElement);
    anchor.classList.remove('detachedOverlayActive');
    if (anchor.hasAttribute('aria-expanded')) anchor.setAttribute('aria-expanded', 'false');
    if (overlay.type === 'menu') anchor.classList.replace('icon-up', 'icon-down');
    fadeAway(overlay);
    if (hadFocus && anchor.isConnected) this.returnFocus(anchor);
  }

  /** A list also scrolls to keep its rows in place while others come and go above them. */
  hideWhenScrolled(): void {
    if (this.#active && Math.abs(this.#active.anchor.getBoundingClientRect().top - this.#active.top) > 1) this.hideDetachedOverlay();
  }

  /**
   * Tab goes on from the row, and through the buttons of a card alone. Letters close it: whoever types a payment while the
   * entry form is closed must come upon nothing that deletes another one.
   */
  handleKeydown(event: KeyboardEvent): void {
    if (!this.#active) return;
    const { copy, type } = this.#active;
    const hide = (): void => this.hideDetachedOverlay();
    const isTab = event.key === 'Tab';
    const isLetter = event.key.length === 1 && event.key !== ' ';
    if (isTab && type !== 'menu' && copy.contains(document.activeElement)) closeBehindTab(copy, event, hide);
    else if (isTab || isLetter) hide();
  }

  /** Clicks elsewhere close it, and so does a choice from a menu, unless that asks first. */
  handleDetachedOverlayDocumentClick({ target }: Event): void {
    if (!this.#active || !(target instanceof Element)) return;
    const { anchor, copy, type } = this.#active;
    const isInside = copy.contains(target);
    const isChoice = type === 'menu' && isInside && target.closest('.menuItem:not([data-is-asked])') !== null;
    if (isChoice || (!isInside && !anchor.contains(target))) this.hideDetachedOverlay();
  }

  #ensureRoot(): HTMLElement {
    if (this.#root?.isConnected) return this.#root;
    this.#root = document.createElement('div');
    this.#root.className = 'transactionDetachedOverlayRoot';
    document.body.append(this.#root);
    return this.#root;
  }

  returnFocus(anchor: HTMLElement): void {
    this.#isReturningFocus = true;
    anchor.focus({ preventScroll: true });
    this.#isReturningFocus = false;
  }
}

function fadeAway({ copy, type }: Overlay): void {
  copy.style.pointerEvents = 'none';
  copy.inert = true;
  const fade = copy.animate({ opacity: 0 }, { duration: fadeDuration(type), easing: 'ease-out', fill: 'forwards' });
  const remove = (): void => copy.remove();
  fade.finished.then(remove, remove);
}

/** Below the anchor, or above it where only that has room; right edges in line, and always inside the window. */
function placeBeside(anchor: DOMRect, { width, height }: DOMRect, gap: number): { left: number; top: number } {
  const below = window.innerHeight - anchor.bottom - margin;
  const above = anchor.top - margin;
  const isAbove = below < height + gap && above > below && above > leastRoomAbove;
  return {
    left: Math.min(Math.max(margin, anchor.right - width), Math.max(margin, window.innerWidth - width - margin)),
    top: isAbove ? Math.max(margin, anchor.top - height - gap) : Math.min(window.innerHeight - margin - height, anchor.bottom + gap),
  };
}
