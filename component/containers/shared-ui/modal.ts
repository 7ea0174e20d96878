import { UiElement } from '#core/elements/element';
import { DialogKeyboard } from './dialogKeyboard';

interface ModalOptions {
  /** Of the backdrop over the whole window, which holds the dialog and starts hidden. */
  id: string;
  closeButtonId?: string;
  /** Has the focus at first; otherwise the close button. */
  firstFocusId?: string;
  fadeMs: number;
  /** A click beside it changes nothing: it holds work, or can be moved off what lies below. */
  staysBesideClicks?: boolean;
  /** The user wants it gone: with the close button, Escape or a click beside the dialog. */
  onDismiss(): void;
}

/** Below the loading screen and the window's own buttons. */
const lowestLayer = 1100;
/** The topmost comes last. */
const shown: Modal[] = [];

/** A dialog over everything else, for as long as its owner wants it. */
export class Modal {
  private layer = lowestLayer;
  private listening: AbortController | null = null;
  private readonly keyboard: DialogKeyboard;

  constructor(private readonly options: ModalOptions) {
    this.keyboard = new DialogKeyboard(options.onDismiss);
  }

  /** Nothing hides what the user asks for elsewhere. A dialog with fields stays: something may be typed there. */
  static clearTheWay(): void {
    for (const { options } of shown.toReversed())
      if (!document.getElementById(options.id)?.querySelector('input, textarea')) options.onDismiss();
  }

  get isOpen(): boolean {
    return this.listening !== null;
  }

  open(): void {
    const backdrop = document.getElementById(this.options.id);
    if (this.isOpen || !backdrop) return;
    const { closeButtonId = '', firstFocusId = closeButtonId } = this.options;
    const closeButton = document.getElementById(closeButtonId);
    this.listening = new AbortController();
    this.listen(backdrop, closeButton, this.listening.signal);
    // Containers stand in the page in the order of their first use, which says nothing about this one.
    this.layer = (shown.at(-1)?.layer ?? lowestLayer) + 1;
    shown.push(this);
    backdrop.style.zIndex = String(this.layer);
    backdrop.inert = false;
    backdrop.ariaHidden = 'false';
    new UiElement(backdrop).fadeIn(this.options.fadeMs, 'flex', 0, null, false);
    this.keyboard.take(backdrop, document.getElementById(firstFocusId));
  }

  close(): void {
    const backdrop = document.getElementById(this.options.id);
    if (!this.listening || !backdrop) return;
    this.listening.abort();
    this.listening = null;
    shown.splice(shown.indexOf(this), 1);
    this.keyboard.release();
    backdrop.inert = true;
    backdrop.ariaHidden = 'true';
    new UiElement(backdrop).fadeOut(this.options.fadeMs, 0, false);
  }

  private listen(backdrop: HTMLElement, closeButton: HTMLElement | null, signal: AbortSignal): void {
    const { onDismiss, staysBesideClicks } = this.options;
    closeButton?.addEventListener('click', onDismiss, { signal });
    if (staysBesideClicks) return;
    // Text selected to beyond the dialog's edge ends in a click on the backdrop too.
    let pressed: EventTarget | null = backdrop;
    backdrop.addEventListener('pointerdown', ({ target }) => (pressed = target), { signal });
    backdrop.addEventListener('click', ({ target }) => target === backdrop && pressed === backdrop && onDismiss(), { signal });
  }
}
