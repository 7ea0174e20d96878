type Shown = HTMLElement | SVGElement;

export interface Way {
  duration: number;
  easing: string;
  delay?: number;
}

/** Puts the element at an opacity at once; at 0 it is out of reach as well. */
export function setOpacity(element: Shown | null, opacity: number): void {
  if (!element) return;
  for (const animation of element.getAnimations()) animation.cancel();
  element.style.opacity = String(opacity);
  element.style.visibility = opacity > 0 ? 'visible' : 'hidden';
}

/** Leaves the element at `to`; the animation only covers the way there. */
export function fadeOpacity(element: Shown | null, from: number, to: number, way: Way): Animation | undefined {
  if (!element) return undefined;
  setOpacity(element, to);
  const { visibility } = element.style;
  return element.animate({ opacity: [from, to], visibility: ['visible', visibility] }, { ...way, fill: 'backwards' });
}
