import { FadeEngine } from '#core/motion/fadeEngine';
import { AnchorWatch } from './anchorWatch';
import type { Size } from './placement';
import type { SharedLayer } from './sharedLayer';

interface FloatingPanelOptions {
  panel: HTMLElement;
  /** What the panel stands beside: the first of them that takes up room. */
  anchors: readonly HTMLElement[];
  layer: SharedLayer;
  /** Without it the panel's style sheet shows and hides it. */
  fade?: { duration: number; display: 'block' | 'flex' };
  place(anchor: DOMRect, viewport: Size): void;
  /** Nothing is left to stand beside. */
  onAnchorLost(): void;
  /** Of any key in the page, ahead of the dialog around the control: its Escape comes next, and the panel lies outside of it. */
  onKey(event: KeyboardEvent): void;
}

/** A fade needs a moment to end before the panel can go back. */
const SETTLE_MS = 40;
/** As long as systems wait for the second half of a double click. */
const DOUBLE_CLICK_MS = 500;

/** Takes a panel out of its control while it is open, and keeps it beside the control. */
export class FloatingPanel {
  readonly #watch: AnchorWatch;
  #isOpen = false;
  #home: ParentNode | null = null;
  #closeTimer = 0;
  #listening = new AbortController();

  constructor(private readonly options: FloatingPanelOptions) {
    this.#watch = new AnchorWatch({ anchors: options.anchors, onMove: options.place, onLost: options.onAnchorLost });
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  get isClosing(): boolean {
    return this.#closeTimer !== 0;
  }

  open(): void {
    const { panel, layer, fade } = this.options;
    this.#isOpen = true;
    this.#home ??= panel.parentNode;
    layer.tree.append(panel);
    panel.dataset.portaled = 'true';
    panel.classList.add('open');
    if (fade) FadeEngine.fadeIn({ el: panel }, fade.duration, fade.display, 0, null, false);
    this.#listening = new AbortController();
    window.addEventListener('keydown', (event) => this.options.onKey(event), { signal: this.#listening.signal, capture: true });
    this.#watch.start();
  }

  close(onClosed?: () => void): void {
    const { panel, fade } = this.options;
    const finish = () => {
      this.#putBack();
      onClosed?.();
    };
    this.#stop();
    dropSecondClick(panel.getBoundingClientRect());
    if (!fade) return finish();
    FadeEngine.fadeOut({ el: panel }, fade.duration, 0, false);
    this.#closeTimer = window.setTimeout(finish, fade.duration + SETTLE_MS);
  }

  /** Closes at once, for a control that leaves the page. */
  reset(): void {
    this.#stop();
    this.#putBack();
  }

  /** With the next frame, for a panel that has changed its size. */
  placeAgain(): void {
    if (this.#isOpen) this.#watch.tellAgain();
  }

  #stop(): void {
    this.#isOpen = false;
    this.#listening.abort();
    this.#watch.stop();
  }

  #putBack(): void {
    const { panel } = this.options;
    window.clearTimeout(this.#closeTimer);
    this.#closeTimer = 0;
    // A fade that ends late would hide the panel for good.
    FadeEngine.clearAnimations({ el: panel });
    panel.classList.remove('open');
    delete panel.dataset.portaled;
    for (const name of Array.from(panel.style)) if (!name.startsWith('--')) panel.style.removeProperty(name);
    if (this.#home && panel.parentNode !== this.#home) this.#home.append(panel);
  }
}

/** A double click on something in a panel means one: its second half would press what lay underneath. */
function dropSecondClick({ left, right, top, bottom }: DOMRect): void {
  const signal = AbortSignal.timeout(DOUBLE_CLICK_MS);
  const drop = (event: MouseEvent): void => {
    const { clientX: x, clientY: y, detail } = event;
    // Beside the panel a double click was meant: it selects a word, for one.
    if (detail <= 1 || x < left || x > right || y < top || y > bottom) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, drop, { capture: true, signal });
}
