import { Palette } from '../appearance/palette';

const warnings = new WeakMap<HTMLElement, number>();

/** Rings a field in red for a while. */
export function ringInRed(el: HTMLElement, duration = 2000): void {
  const ring = (colour: string) => (el.style.boxShadow = `inset 0 0 0 1.5px ${colour}`);
  window.clearTimeout(warnings.get(el));
  ring('transparent');
  el.style.transition = 'box-shadow 180ms ease-out';
  const settle = () => {
    el.style.transition = '';
    el.style.boxShadow = '';
  };
  const fade = () => {
    ring('transparent');
    warnings.set(el, window.setTimeout(settle, 180));
  };
  // In a covered window there are no frames: the ring then waits for its user, and its time with it.
  requestAnimationFrame(() => {
    ring(Palette.CONSTANT.NEGATIVE);
    window.clearTimeout(warnings.get(el));
    warnings.set(el, window.setTimeout(fade, duration));
  });
}
