import { reducedMotion } from './motion';

/** In a narrow window areas stand one below another: who asks for one is led to it. */
export function bringIntoView(area: string): void {
  document.querySelector(area)?.scrollIntoView({ block: 'nearest', behavior: reducedMotion.matches ? 'instant' : 'smooth' });
}
