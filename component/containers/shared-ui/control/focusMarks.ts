let isByPointer = false;
window.addEventListener('pointerdown', () => (isByPointer = true), { capture: true, passive: true });
window.addEventListener('keydown', () => (isByPointer = false), { capture: true, passive: true });

/** Text fields count as focused by keyboard whatever brought the focus; a whole control must not. */
export const isByKeyboard = (): boolean => !isByPointer;

interface FocusParts {
  control: HTMLElement;
  /** Its focus rings the whole control; every other part has a ring of its own, if by keyboard. */
  main: HTMLElement;
  /** Belongs to the control wherever it stands. */
  panel: HTMLElement;
  /** The focus went on to something else, or to nothing. */
  onLeave(next: Node | null): void;
}

/** Marks a control while the focus is in it or in its panel. */
export function markFocus({ control, main, panel, onLeave }: FocusParts, signal: AbortSignal): void {
  const tree = control.shadowRoot!;
  const enter = ({ target }: Event) => {
    control.classList.add('is-focused');
    control.classList.toggle('is-focus-visible', target === main && isByKeyboard());
    panel.classList.toggle('is-focus-visible', panel.contains(target as Node) && isByKeyboard());
  };
  const leave = (event: Event) => {
    const { target, relatedTarget } = event as FocusEvent;
    const next = relatedTarget as Node | null;
    if (next === control || tree.contains(next) || leadsInto(panel, next)) return;
    if (!next && isActive(target as HTMLElement)) return;
    control.classList.remove('is-focused', 'is-focus-visible');
    onLeave(next);
  };
  for (const part of [tree, panel]) {
    part.addEventListener('focusin', enter, { signal });
    part.addEventListener('focusout', leave, { signal });
  }
}

/** From outside, whatever lies in an open panel looks like the layer that the panel stands in. */
export function leadsInto(panel: HTMLElement, next: EventTarget | null): boolean {
  return panel.contains(next as Node | null) || (next === (panel.getRootNode() as ShadowRoot).host && !panel.inert);
}

/** Still so when the whole window loses the focus, which then comes back to the same place. */
export function isActive(element: HTMLElement): boolean {
  return (element.getRootNode() as ShadowRoot).activeElement === element;
}

export function unmarkFocus(control: HTMLElement): void {
  control.classList.remove('is-focused', 'is-focus-visible');
}
