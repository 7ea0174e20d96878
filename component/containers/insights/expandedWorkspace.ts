import { reducedMotion } from '#core/motion/motion';
import { mountExpanded, returnToPanel, unmountExpanded } from './expandedLayer';

interface ExpansionOptions {
  animate?: boolean;
  /** False when the sender sets the tool bar itself. */
  syncToolbarContext?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'Shortcut:ExpandBudget': ExpansionOptions | undefined;
    'Shortcut:ExpandLoans': ExpansionOptions | undefined;
    'Budget:CollapseRequested': ExpansionOptions | undefined;
    'Loans:CollapseRequested': ExpansionOptions | undefined;
  }
}

interface Surface {
  popupId: string;
  /** Before it, the popup has its place in the panel. */
  previewId: string;
  openerId: string;
  openClass: string;
  /** From how far below it comes, and how long that takes. */
  entry: { distance: number; duration: number };
  /** What floats over the workspace goes with it. */
  closeForms?(): void;
  /** Fills the workspace before it can be seen, or the preview. */
  draw(isExpanded: boolean): void;
  syncToolbarContext(): void;
}

const away = (distance: number) => ({ opacity: 0, transform: `translateY(${distance}px) scale(0.992)` });
const inPlace = { opacity: 1, transform: 'none' };
const ENTRY_EASING = 'cubic-bezier(0.16, 1, 0.3, 1)';
const EXIT = { duration: 140, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;

/** The expanded surface of a planning panel: over the graphs while it is open, in the panel else. */
export class ExpandedWorkspace {
  #isExpanded = false;
  #transition = 0;

  constructor(private readonly surface: Surface) {}

  get isExpanded(): boolean {
    return this.#isExpanded;
  }

  /** Called again before it is through, it ends in the last state asked for. */
  async setExpanded(isExpanded: boolean, { animate = true, syncToolbarContext = true }: ExpansionOptions = {}): Promise<void> {
    const { surface } = this;
    const popup = this.#popup;
    if (!popup || isExpanded === this.#isExpanded) return;
    const transition = ++this.#transition;
    const moves = animate && !reducedMotion.matches;
    this.#isExpanded = isExpanded;
    surface.closeForms?.();
    if (isExpanded) {
      for (const animation of popup.getAnimations()) animation.cancel();
      mountExpanded(popup);
      this.#show(popup, true);
      surface.draw(true);
      if (syncToolbarContext) surface.syncToolbarContext();
      popup.focus({ preventScroll: true });
      popup.scrollIntoView({ block: 'start' });
      const { distance, duration } = surface.entry;
      if (moves) await popup.animate([away(distance), inPlace], { duration, easing: ENTRY_EASING }).finished.catch(() => {});
      return;
    }
    // At once, so that the next press of its shortcut means the opposite.
    if (syncToolbarContext) surface.syncToolbarContext();
    const exit = moves ? popup.animate([inPlace, away(8)], EXIT) : undefined;
    await exit?.finished.catch(() => {});
    if (transition !== this.#transition) return;
    this.#leave(popup);
    exit?.cancel();
    surface.draw(false);
    returnToPanel(surface.openerId);
  }

  destroy(): void {
    if (this.#popup) this.#leave(this.#popup);
  }

  get #popup(): HTMLElement | null {
    return document.getElementById(this.surface.popupId);
  }

  #leave(popup: HTMLElement): void {
    this.#show(popup, false);
    unmountExpanded(popup, document.getElementById(this.surface.previewId)!);
  }

  #show(popup: HTMLElement, isOpen: boolean): void {
    popup.hidden = !isOpen;
    popup.ariaHidden = String(!isOpen);
    popup.classList.toggle(this.surface.openClass, isOpen);
  }
}
