import { UiElement } from '#core/elements/element';
import { reducedMotion } from '#core/motion/motion';

const EXIT = { duration: 140, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;
const ENTRY = { duration: 180, easing: 'cubic-bezier(0.16, 1, 0.3, 1)', fill: 'forwards' } as const;

const transitionStyles = [
  'position',
  'left',
  'top',
  'width',
  'height',
  'z-index',
  'pointer-events',
  'opacity',
  'transform',
  'filter',
  'will-change',
];

const inPlace = { opacity: '1', transform: 'translateY(0) scale(1)', filter: 'blur(0)' };
const moved = (distance: number) => ({ opacity: '0', transform: `translateY(${distance}px) scale(0.996)`, filter: 'blur(4px)' });
const hint = { willChange: 'opacity, transform, filter' };

/** Fades the panels of a group into each other. Of several switches only the newest one goes on. */
export class PanelTransition {
  readonly panelTransitionTokens = new Map<string, number>();

  nextPanelTransitionToken(group: string): number {
    const token = (this.panelTransitionTokens.get(group) ?? 0) + 1;
    this.panelTransitionTokens.set(group, token);
    return token;
  }

  resetPanelTransitionStyles(panel: UiElement): void {
    for (const name of transitionStyles) panel.el?.style.removeProperty(name);
  }

  /** Pins the panel where it stands, so that the next one can take its place at once. */
  animatePanelExit(panel: UiElement, token: number, group: string): void {
    const { el } = panel;
    if (!el?.parentElement || reducedMotion.matches) return this.putAway(panel);
    const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = el;
    const [left, top, width, height] = [offsetLeft, offsetTop, offsetWidth, offsetHeight].map((size) => `${size}px`);
    Object.assign(el.style, { position: 'absolute', left, top, width, height, zIndex: '2', pointerEvents: 'none', ...hint });
    this.#follow(el.animate([inPlace, moved(-6)], EXIT), token, group, () => this.putAway(panel));
  }

  animatePanelEntry(panel: UiElement, token: number, group: string): void {
    const { el } = panel;
    panel.show('block');
    if (!el || reducedMotion.matches) return this.resetPanelTransitionStyles(panel);
    Object.assign(el.style, moved(8), hint);
    el.getBoundingClientRect();
    requestAnimationFrame(() => {
      if (this.panelTransitionTokens.get(group) !== token) return;
      this.#follow(el.animate([moved(8), inPlace], ENTRY), token, group, () => this.resetPanelTransitionStyles(panel));
    });
  }

  putAway(panel: UiElement): void {
    // Keys lead from one panel's workspace straight to another panel.
    const hadFocus = panel.el?.contains(document.activeElement);
    panel.hide();
    this.resetPanelTransitionStyles(panel);
    if (hadFocus) document.querySelector<HTMLElement>('.fiscalButtons.activeButtons')?.focus({ preventScroll: true });
  }

  #follow(animation: Animation, token: number, group: string, settle: () => void): void {
    const end = () => {
      if (this.panelTransitionTokens.get(group) !== token) return;
      settle();
      // A held end state would overrule everything that comes later.
      animation.cancel();
    };
    animation.finished.then(end, end);
  }
}
