import { DialogKeyboard, keepTabInside, topDialog } from '#containers/shared-ui/dialogKeyboard';

/** What opens from the tool bar. */
const highestInWorkspace = 20;
/** The product tour shows the panel, and stays above it. */
const covers = 'product-tour-container, loader-container';

/** The panel's place and keys: above whatever the guide was asked for from, and gone before that at Escape. */
export class SidePanel {
  private readonly keyboard: DialogKeyboard;
  private returnFocus: Element | null = null;

  constructor(
    readonly element: HTMLElement,
    private readonly article: HTMLElement,
    signal: AbortSignal,
    private readonly onEscape: () => void,
  ) {
    this.keyboard = new DialogKeyboard(onEscape);
    document.addEventListener('keydown', (event) => this.press(event), { signal, capture: true });
    const closeLast = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || !this.isOpen) return;
      event.preventDefault();
      onEscape();
    };
    document.addEventListener('keydown', closeLast, { signal });
  }

  get isOpen(): boolean {
    return this.element.dataset.state === 'open';
  }

  open(): void {
    this.rise();
    if (!this.isOpen) this.returnFocus = document.activeElement;
    this.element.dataset.state = 'open';
    if (!this.element.contains(document.activeElement)) this.article.focus({ preventScroll: true });
  }

  close(): void {
    if (!this.isOpen) return;
    const hasFocus = this.element.contains(document.activeElement) || document.activeElement === document.body;
    this.element.dataset.state = 'closed';
    this.keyboard.release();
    if (hasFocus && this.returnFocus instanceof HTMLElement) this.returnFocus.focus({ preventScroll: true });
  }

  /** A dialog keeps the focus to itself, unless the panel takes the keys over. */
  private rise(): void {
    const dialog = topDialog();
    if (dialog === this.element) return;
    const { left, top, width, height } = this.element.parentElement!.getBoundingClientRect();
    const pile = document.elementsFromPoint(left + width / 2, top + height / 2);
    const below = dialog ?? pile.find((each) => !each.closest(covers)) ?? null;
    if (this.element.contains(below)) return;
    const layer = layerOf(below);
    const isOverDialog = layer > highestInWorkspace;
    this.element.dataset.over = isOverDialog ? 'dialog' : 'workspace';
    this.element.style.zIndex = isOverDialog ? String(layer + 1) : '';
    if (dialog) this.keyboard.take(this.element, this.article);
  }

  /** In small windows it lies over all of the workspace, where nobody should go on unseen. */
  private get coversLedger(): boolean {
    const main = document.querySelector<HTMLElement>('.main');
    return main !== null && this.element.parentElement!.offsetTop < main.offsetTop;
  }

  /** What lies below closes at the same key. */
  private press(event: KeyboardEvent): void {
    if (event.defaultPrevented || topDialog() || !this.element.contains(document.activeElement)) return;
    if (event.key === 'Tab' && this.coversLedger) keepTabInside(this.element, event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    this.onEscape();
  }
}

function layerOf(element: Element | null): number {
  if (!element) return 0;
  return Math.max(Number.parseInt(getComputedStyle(element).zIndex, 10) || 0, layerOf(element.parentElement));
}
