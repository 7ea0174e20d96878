import { keepTabInside } from '../dialogKeyboard';
import { FloatingPanel } from './floatingPanel';
import type { Size } from './placement';
import type { SharedLayer } from './sharedLayer';

interface DialogPanelOptions {
  control: HTMLElement;
  /** The button that says whether the panel is open. */
  trigger: HTMLElement;
  panel: HTMLElement;
  anchors: readonly HTMLElement[];
  layer: SharedLayer;
  fade?: { duration: number; display: 'block' | 'flex' };
  place(anchor: DOMRect, viewport: Size): void;
  /** The user is done with the panel. */
  dismiss(by: 'escape' | 'press' | 'nothing left to stand beside'): void;
}

/** A small dialog beside its control, for as long as the user is busy with the two. */
export class DialogPanel {
  readonly #floating: FloatingPanel;
  #listening = new AbortController();

  constructor(private readonly options: DialogPanelOptions) {
    this.#floating = new FloatingPanel({
      ...options,
      onAnchorLost: () => options.dismiss('nothing left to stand beside'),
      onKey: (event) => this.#handleKey(event),
    });
    this.#expose(false);
  }

  get isOpen(): boolean {
    return this.#floating.isOpen;
  }

  get isClosing(): boolean {
    return this.#floating.isClosing;
  }

  open(): void {
    this.#expose(true);
    this.#listening = new AbortController();
    const { signal } = this.#listening;
    document.addEventListener('mousedown', (event) => this.#handlePress(event), { signal, capture: true });
    this.options.panel.addEventListener('mousedown', keepFocus, { signal });
    this.#floating.open();
  }

  close(): void {
    this.#conceal();
    this.#floating.close();
  }

  /** Closes at once, for a control that leaves the page. */
  reset(): void {
    this.#conceal();
    this.#floating.reset();
  }

  #conceal(): void {
    this.#listening.abort();
    this.#expose(false);
  }

  #expose(isOpen: boolean): void {
    this.options.panel.inert = !isOpen;
    this.options.panel.ariaHidden = String(!isOpen);
    this.options.trigger.ariaExpanded = String(isOpen);
  }

  #handlePress(event: MouseEvent): void {
    const path = event.composedPath();
    if (!path.includes(this.options.control) && !path.includes(this.options.panel)) this.options.dismiss('press');
  }

  #handleKey(event: KeyboardEvent): void {
    const { panel, dismiss } = this.options;
    if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      dismiss('escape');
    }
    if (event.key === 'Tab' && event.composedPath().includes(panel)) {
      event.stopPropagation();
      keepTabInside(panel, event);
    }
  }
}

/** A press beside the buttons must not take the focus off them. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target as Element).closest('button:enabled, input:enabled')) event.preventDefault();
}
