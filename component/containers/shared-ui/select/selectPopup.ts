import { createSheet } from '../control/control';
import { FloatingPanel } from '../floating/floatingPanel';
import type { Size } from '../floating/placement';
import { SharedLayer } from '../floating/sharedLayer';
import { placeDropdown } from './dropdownPlacement';
import customSelectStyles from './select.css?inline';

const dropdownFadeMs = 100;
const dropdownMouseBoundary = 50;

export const selectSheet = createSheet(customSelectStyles);
const layer = new SharedLayer({ className: 'uiSelectLayer', attribute: 'data-shared-select-root', sheet: selectSheet });

/** The open list, as wide and as coloured as the select's surroundings want it, until the pointer goes away. */
export class SelectPopup {
  readonly #floating: FloatingPanel;
  #openWidth = 0;
  #alignment: 'center' | 'left' = 'center';
  #hostKeepsOpen = false;
  /** Since the list opened or changed its size: a pointer that rests elsewhere doesn't leave it. */
  #hadPointer = false;
  #pointer = new AbortController();

  constructor(
    private readonly host: HTMLElement,
    private readonly list: HTMLElement,
    private readonly dismiss: () => void,
    private readonly takeSought: (event: KeyboardEvent) => void,
  ) {
    this.#floating = new FloatingPanel({
      panel: list,
      anchors: [host],
      layer,
      fade: { duration: dropdownFadeMs, display: 'block' },
      place: (anchor, viewport) => this.#place(anchor, viewport),
      onAnchorLost: dismiss,
      onKey: (event) => this.#leaveWithKey(event),
    });
  }

  get isOpen(): boolean {
    return this.#floating.isOpen;
  }

  get isClosing(): boolean {
    return this.#floating.isClosing;
  }

  open(leaveWithPointer: () => void): void {
    this.list.classList.add('open');
    // Only here does the width that the select's surroundings set apply. Flat, so that a dialog
    // around it gets no scroll bar, which would take its share of that width.
    Object.assign(this.list.style, { top: '0', maxHeight: '0' });
    this.#openWidth = Math.ceil(this.list.getBoundingClientRect().width || this.host.getBoundingClientRect().width);
    this.#copyContextStyles();
    // The list floats far from what it belongs to, and has the same guide.
    this.list.dataset.docs = this.host.closest<HTMLElement>('[data-docs]')?.dataset.docs ?? '';
    this.#floating.open();

    this.#pointer = new AbortController();
    this.#hadPointer = false;
    const follow = (event: MouseEvent) => {
      if (this.#containsPointer(event)) this.#hadPointer = true;
      else if (this.#hadPointer) leaveWithPointer();
    };
    document.addEventListener('mousemove', follow, { signal: this.#pointer.signal });
  }

  close(onClosed: () => void): void {
    this.#pointer.abort();
    this.#floating.close(onClosed);
  }

  /** Closes at once, for a select that leaves the page. */
  reset(): void {
    this.#pointer.abort();
    this.#floating.reset();
  }

  requestPlacement(): void {
    this.#hadPointer = false;
    this.#floating.placeAgain();
  }

  stopPointerTracking(): void {
    this.#pointer.abort();
  }

  #leaveWithKey(event: KeyboardEvent): void {
    const path = event.composedPath();
    const isEscape = event.key === 'Escape' && (path.includes(this.host) || path.includes(this.list));
    if (isEscape) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (event.key === 'Tab') this.takeSought(event);
    // The list stands at the end of the page; the next field is the one after the trigger, which has the focus again.
    if (isEscape || (event.key === 'Tab' && path.includes(this.list))) this.dismiss();
  }

  /** In the layer the list no longer inherits from the select. */
  #copyContextStyles(): void {
    const context = getComputedStyle(this.host);
    const { style } = this.list;
    style.color = context.getPropertyValue('--dropdown-color') || context.color;
    style.fontSize = context.getPropertyValue('--dropdown-fontSize') || context.fontSize;
    style.fontFamily = context.fontFamily;
    style.setProperty('--dropdown-hover-color', context.getPropertyValue('--dropdown-hover-color'));
    this.#alignment = context.getPropertyValue('--dropdown-alignment').trim() === 'left' ? 'left' : 'center';
    this.#hostKeepsOpen = context.getPropertyValue('--dropdown-anchor-boundary').trim() === 'true';
  }

  #place(anchor: DOMRect, viewport: Size): void {
    const { list } = this;
    const place = () =>
      placeDropdown({
        anchor,
        viewport,
        width: this.#openWidth,
        height: list.scrollHeight + list.offsetHeight - list.clientHeight,
        alignment: this.#alignment,
      });
    // How high it is depends on how wide it is.
    list.style.width = `${place().width}px`;
    const placement = place();
    Object.assign(list.style, {
      position: 'fixed',
      transform: 'none',
      left: `${placement.left}px`,
      top: `${placement.top}px`,
      right: 'auto',
      width: `${placement.width}px`,
      maxHeight: `${placement.maxHeight}px`,
      zIndex: '10000',
    });
  }

  #containsPointer({ clientX, clientY }: MouseEvent): boolean {
    const list = this.list.getBoundingClientRect();
    if (!list.width || !list.height) return true;
    const host = this.host.getBoundingClientRect();
    const boxes = this.#hostKeepsOpen && list.width < host.width ? [list, host] : [list];
    const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
    const [right, bottom] = [Math.max(...boxes.map((box) => box.right)), Math.max(...boxes.map((box) => box.bottom))];
    return (
      clientX >= left - dropdownMouseBoundary &&
      clientX <= right + dropdownMouseBoundary &&
      clientY >= top - dropdownMouseBoundary &&
      clientY <= bottom + dropdownMouseBoundary
    );
  }
}
