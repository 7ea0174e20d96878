import { reducedMotion } from '#core/motion/motion';
import { mountExpanded, returnToPanel, unmountExpanded } from '../expandedLayer';

interface ExpansionOptions {
  animate?: boolean;
  /** False when the sender sets the tool bar itself. */
  syncToolbarContext?: boolean;
}

interface Content {
  /** Fills the workspace before it can be seen, or the preview. */
  draw(isExpanded: boolean): void;
  syncToolbarContext(): void;
}

const away = (distance: number) => ({ opacity: 0, transform: `translateY(${distance}px) scale(0.992)` });
const inPlace = { opacity: 1, transform: 'none' };
const ENTRY = { duration: 240, easing: 'cubic-bezier(0.16, 1, 0.3, 1)' };
const EXIT = { duration: 140, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;

/** The expanded surface of the loans: over the graphs while it is open, in the planning panel else. */
export class LoanWorkspace {
  isExpanded = false;
  #transition = 0;

  constructor(private readonly content: Content) {}

  /** Called again before it is through, it ends in the last state asked for. */
  async toggleContainerSize(isExpanded: boolean, { animate = true, syncToolbarContext = true }: ExpansionOptions = {}): Promise<void> {
    const popup = document.getElementById('loanExpansionPopup');
    if (!popup || isExpanded === this.isExpanded) return;
    const transition = ++this.#transition;
    const moves = animate && !reducedMotion.matches;
    this.isExpanded = isExpanded;
    if (isExpanded) {
      for (const animation of popup.getAnimations()) animation.cancel();
      mountExpanded(popup);
      this.#show(popup, true);
      this.content.draw(true);
      if (syncToolbarContext) this.content.syncToolbarContext();
      popup.focus({ preventScroll: true });
      popup.scrollIntoView({ block: 'start' });
      if (moves) await popup.animate([away(10), inPlace], ENTRY).finished.catch(() => {});
      return;
    }
    // At once, so that the next press of its shortcut means the opposite.
    if (syncToolbarContext) this.content.syncToolbarContext();
    const exit = moves ? popup.animate([inPlace, away(8)], EXIT) : undefined;
    await exit?.finished.catch(() => {});
    if (transition !== this.#transition) return;
    this.#leave(popup);
    exit?.cancel();
    this.content.draw(false);
    returnToPanel('expandLoanContainerIcon');
  }

  destroy(): void {
    const popup = document.getElementById('loanExpansionPopup');
    if (popup) this.#leave(popup);
  }

  #leave(popup: HTMLElement): void {
    this.#show(popup, false);
    unmountExpanded(popup, document.getElementById('loanPreview')!);
  }

  #show(popup: HTMLElement, isOpen: boolean): void {
    popup.hidden = !isOpen;
    popup.ariaHidden = String(!isOpen);
    popup.classList.toggle('is-loan-expansion-open', isOpen);
  }
}
