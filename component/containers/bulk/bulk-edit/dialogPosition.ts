import { UiElement } from '#core/elements/element';
import { parseJson, isRecord } from '#domain/json';
import { getStored, tryStored } from '#core/state/storage';

const storageKey = 'bulkEdit.dialogPosition';
const padding = 8;

interface Place {
  left: number;
  top: number;
}

interface Drag {
  pointerId: number;
  offsetX: number;
  offsetY: number;
}

/** Where the dialog stands, once somebody has moved it off the rows behind it. */
export class DialogPosition {
  #drag: Drag | null = null;

  get #dialog(): HTMLElement {
    return document.getElementById('bulkEditDialog')!;
  }

  attach(): void {
    const handle = document.getElementById('bulkEditDragHandle')!;
    handle.addEventListener('pointerdown', (event) => this.#start(event, handle));
    handle.addEventListener('pointermove', (event) => this.#move(event));
    for (const type of ['pointerup', 'pointercancel'] as const) handle.addEventListener(type, () => this.#drop());
    // Signing out takes the dialog away and makes the window small.
    UiElement.onEvent(window, 'resize', 'bulkEditPosition', () => handle.isConnected && this.keepInWindow());
  }

  restore(): void {
    const stored = parseJson(getStored(storageKey));
    if (isRecord(stored) && Number.isFinite(stored.left) && Number.isFinite(stored.top)) return this.#place(stored as unknown as Place);
    this.#dialog.classList.remove('is-positioned');
    this.#dialog.removeAttribute('style');
  }

  /** After the window or the dialog has changed its size. */
  keepInWindow(): void {
    if (this.#dialog.classList.contains('is-positioned') && this.#dialog.checkVisibility()) this.#place(this.#corner());
  }

  /** A dialog that closes in somebody's hand has no place worth remembering. */
  cancelDrag(): void {
    this.#drag = null;
    this.#dialog.classList.remove('is-dragging');
  }

  #start(event: PointerEvent, handle: HTMLElement): void {
    if (event.button > 0) return;
    event.preventDefault();
    const { left, top } = this.#corner();
    this.#drag = { pointerId: event.pointerId, offsetX: event.clientX - left, offsetY: event.clientY - top };
    handle.setPointerCapture(event.pointerId);
    this.#dialog.classList.add('is-dragging');
    this.#place({ left, top });
  }

  #move({ pointerId, clientX, clientY }: PointerEvent): void {
    if (this.#drag?.pointerId !== pointerId) return;
    this.#place({ left: clientX - this.#drag.offsetX, top: clientY - this.#drag.offsetY });
  }

  #drop(): void {
    if (!this.#drag) return;
    this.cancelDrag();
    tryStored(storageKey, JSON.stringify(this.#corner()));
  }

  #corner(): Place {
    const { left, top } = this.#dialog.getBoundingClientRect();
    return { left: Math.round(left), top: Math.round(top) };
  }

  #place({ left, top }: Place): void {
    const dialog = this.#dialog;
    dialog.classList.add('is-positioned');
    const within = (value: number, room: number) => Math.round(Math.min(Math.max(value, padding), Math.max(padding, room - padding)));
    Object.assign(dialog.style, {
      left: `${within(left, window.innerWidth - dialog.offsetWidth)}px`,
      top: `${within(top, window.innerHeight - dialog.offsetHeight)}px`,
    });
  }
}
