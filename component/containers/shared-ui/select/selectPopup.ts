import { FadeEngine } from '#core/motion/fadeEngine';
import { SharedLayer } from '../sharedLayer';
import { placeDropdown } from './dropdownPlacement';
import { selectSheet } from './selectSheet';

const dropdownFadeMs = 100;
/** The fade needs a moment to end before the list can go back. */
const dropdownCloseMs = dropdownFadeMs + 40;
const dropdownMouseBoundary = 50;

const layer = new SharedLayer({ className: 'uiSelectLayer', attribute: 'data-shared-select-root', sheet: selectSheet });

/** Takes the list out of the select while it is open, and keeps it beside its trigger. */
export class SelectPopup {
  isOpen = false;
  #openWidth = 0;
  #alignment: 'center' | 'left' = 'center';
  #hostKeepsOpen = false;
  #frame = 0;
  #closeTimer = 0;
  #open = new AbortController();
  #pointer = new AbortController();

  constructor(
    private readonly host: HTMLElement,
    private readonly container: HTMLElement,
    private readonly list: HTMLElement,
  ) {}

  get isClosing(): boolean {
    return this.#closeTimer !== 0;
  }

  open(leaveWithPointer: () => void): void {
    this.isOpen = true;
    this.list.classList.add('open');
    FadeEngine.fadeIn({ el: this.list }, dropdownFadeMs, 'block', 0, null, false);
    // Only here does the width that the select's surroundings set apply. Flat, so that a dialog
    // around it gets no scroll bar, which would take its share of that width.
    Object.assign(this.list.style, { top: '0', maxHeight: '0' });
    this.#openWidth = Math.ceil(this.list.getBoundingClientRect().width || this.host.getBoundingClientRect().width);
    this.#copyContextStyles();
    layer.tree.append(this.list);
    this.list.dataset.portaled = 'true';
    this.#place();

    this.#open = new AbortController();
    const { signal } = this.#open;
    window.addEventListener('resize', () => this.requestPlacement(), { signal });
    window.addEventListener('scroll', () => this.requestPlacement(), { signal, capture: true, passive: true });
    this.#pointer = new AbortController();
    const follow = (event: MouseEvent) => this.#containsPointer(event) || leaveWithPointer();
    document.addEventListener('mousemove', follow, { signal: this.#pointer.signal });
  }

  close(onClosed: () => void): void {
    this.#stop();
    FadeEngine.fadeOut({ el: this.list }, dropdownFadeMs, 0, false);
    this.#closeTimer = window.setTimeout(() => {
      this.#putBack();
      onClosed();
    }, dropdownCloseMs);
  }

  /** Closes at once, for a select that leaves the page. */
  reset(): void {
    this.#stop();
    FadeEngine.clearAnimations({ el: this.list });
    this.#putBack();
  }

  requestPlacement(): void {
    if (!this.isOpen) return;
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#place());
  }

  stopPointerTracking(): void {
    this.#pointer.abort();
  }

  #stop(): void {
    this.isOpen = false;
    this.#openWidth = 0;
    this.#open.abort();
    this.#pointer.abort();
    cancelAnimationFrame(this.#frame);
  }

  #putBack(): void {
    window.clearTimeout(this.#closeTimer);
    this.#closeTimer = 0;
    this.list.classList.remove('open');
    this.list.removeAttribute('style');
    delete this.list.dataset.portaled;
    if (this.list.parentNode !== this.container) this.container.append(this.list);
  }

  /** In the layer the list no longer inherits from the select. */
  #copyContextStyles(): void {
    const context = getComputedStyle(this.host);
    const { style } = this.list;
    style.color = context.getPropertyValue('--dropdown-color') || context.color;
    style.fontSize = context.getPropertyValue('--dropdown-fontSize') || context.fontSize;
    style.fontFamily = context.fontFamily;
    const hoverColour = context.getPropertyValue('--dropdown-hover-color');
    if (hoverColour) style.setProperty('--dropdown-hover-color', hoverColour);
    this.#alignment = context.getPropertyValue('--dropdown-alignment').trim() === 'left' ? 'left' : 'center';
    this.#hostKeepsOpen = context.getPropertyValue('--dropdown-anchor-boundary').trim() === 'true';
  }

  #place(): void {
    const { list } = this;
    const placement = placeDropdown({
      anchor: this.host.getBoundingClientRect(),
      viewport: { width: window.innerWidth, height: window.innerHeight },
      width: this.#openWidth,
      height: list.scrollHeight + list.offsetHeight - list.clientHeight,
      alignment: this.#alignment,
    });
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
