import { Palette } from '../appearance/palette';

const fadeMs = 180;
/** The timers of the fields that are ringed. */
const warnings = new Map<HTMLElement, number>();

function ring(el: HTMLElement, colour: string): void {
  el.style.boxShadow = `inset 0 0 0 1.5px ${colour}`;
}

/** Rings a field in red for a while. */
export function ringInRed(el: HTMLElement, duration = 2000): void {
  endRing(el);
  warnings.set(el, 0);
  ring(el, 'transparent');
  el.style.transition = `box-shadow ${fadeMs}ms ease-out`;
  const fade = () => {
    ring(el, 'transparent');
    warnings.set(
      el,
      window.setTimeout(() => endRing(el), fadeMs),
    );
  };
  // In a covered window there are no frames: the ring then waits for its user, and its time with it.
  requestAnimationFrame(() => {
    if (warnings.get(el) !== 0) return;
    ring(el, Palette.CONSTANT.NEGATIVE);
    warnings.set(el, window.setTimeout(fade, duration));
  });
}

/** Somebody has put it right. */
export function endRing(el: HTMLElement): void {
  if (!warnings.has(el)) return;
  window.clearTimeout(warnings.get(el));
  warnings.delete(el);
  el.style.transition = '';
  el.style.boxShadow = '';
}
