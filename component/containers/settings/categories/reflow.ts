const timing = { duration: 180, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' };

/** Lets elements that a change moves glide to their new places. */
export function letThemGlide(elements: readonly Element[], change: () => void): void {
  const before = elements.map((element) => element.getBoundingClientRect());
  change();
  elements.forEach((element, position) => {
    for (const animation of element.getAnimations()) animation.cancel();
    const { left, top } = element.getBoundingClientRect();
    const [x, y] = [before[position].left - left, before[position].top - top];
    if (Math.abs(x) < 1 && Math.abs(y) < 1) return;
    element.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, timing);
  });
}
