import type { HeldPointer } from '../wire.ts';

/** Where the pointer is while a button is held: the window may be following it. */
export class PointerHold {
  private held: HeldPointer | null = null;

  constructor() {
    const track = ({ type, buttons, screenX: x, screenY: y, timeStamp }: PointerEvent): void => {
      const pressed = (type !== 'pointerdown' && this.held?.pressed) || { x, y };
      // A busy page hears of the pointer late.
      const at = Date.now() - (performance.now() - timeStamp);
      // What it is let go at still has to hear where.
      this.held = buttons === 0 && type !== 'pointerup' ? null : { x, y, at, pressed };
    };
    for (const name of ['pointerdown', 'pointermove', 'pointerup'] as const)
      addEventListener(name, track, { capture: true, passive: true });
  }

  tell(): HeldPointer | undefined {
    return this.held ?? undefined;
  }
}
