import type { HeldPointer } from '../wire.ts';

/** Where the pointer is while a button is held: the window may be following it. */
export class PointerHold {
  private place: { x: number; y: number } | null = null;
  private isTold = false;

  constructor() {
    const track = ({ type, buttons, screenX: x, screenY: y }: PointerEvent): void => {
      if (type === 'pointerdown') this.isTold = false;
      this.place = buttons === 0 ? null : { x, y };
    };
    for (const name of ['pointerdown', 'pointermove', 'pointerup'] as const)
      addEventListener(name, track, { capture: true, passive: true });
  }

  tell(): HeldPointer | undefined {
    if (!this.place) return undefined;
    const isFirst = !this.isTold;
    this.isTold = true;
    return { ...this.place, isFirst };
  }
}
