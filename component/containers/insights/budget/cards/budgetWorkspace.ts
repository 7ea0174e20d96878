import { EventBus } from '#core/eventBus';
import { reducedMotion } from '#core/motion/motion';
import { mountExpanded, returnToPanel, unmountExpanded } from '../../expandedLayer';

export interface ExpansionOptions {
  animate?: boolean;
  /** False when the sender sets the tool bar itself. */
  syncToolbarContext?: boolean;
}

interface Content {
  /** Draws the cards before they can be seen. */
  draw(): void;
  /** What floats over the cards goes with them. */
  closeForms(): void;
}

const away = { opacity: 0, transform: 'translateY(8px) scale(0.992)' };
const inPlace = { opacity: 1, transform: 'none' };
const ENTRY = { duration: 180, easing: 'cubic-bezier(0.16, 1, 0.3, 1)' };
const EXIT = { duration: 140, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;

/** The expanded surface of the budgets: over the graphs while it is open, in the planning panel else. */
export class BudgetWorkspace {
  #isExpanded = false;
  #transition = 0;

  constructor(private readonly content: Content) {}

  get isExpanded(): boolean {
    return this.#isExpanded;
  }

  /** Called again before it is through, it ends in the last state asked for. */
  async setExpanded(isExpanded: boolean, { animate = true, syncToolbarContext = true }: ExpansionOptions = {}): Promise<void> {
    const popup = document.getElementById('budgetExpansionPopup');
    if (!popup || isExpanded === this.#isExpanded) return;
    const transition = ++this.#transition;
    const moves = animate && !reducedMotion.matches;
    this.#isExpanded = isExpanded;
    this.content.closeForms();
    if (isExpanded) {
      for (const animation of popup.getAnimations()) animation.cancel();
      mountExpanded(popup);
      this.#show(popup, true);
      this.content.draw();
      if (syncToolbarContext) this.syncToolbarContext();
      popup.focus({ preventScroll: true });
      popup.scrollIntoView({ block: 'start' });
      if (moves) await popup.animate([away, inPlace], ENTRY).finished.catch(() => {});
      return;
    }
    // At once, so that the next press of its shortcut means the opposite.
    if (syncToolbarContext) this.syncToolbarContext();
    const exit = moves ? popup.animate([inPlace, away], EXIT) : undefined;
    await exit?.finished.catch(() => {});
    if (transition !== this.#transition) return;
    this.#leave(popup);
    exit?.cancel();
    returnToPanel('expandBudgetsIcon');
  }

  syncToolbarContext(): void {
    const context = this.#isExpanded ? { mode: 'budget-expanded', view: 'budget' } : { mode: 'default', view: '' };
    EventBus.emit('ToolBar:Context', context);
  }

  destroy(): void {
    const popup = document.getElementById('budgetExpansionPopup');
    if (popup) this.#leave(popup);
  }

  #leave(popup: HTMLElement): void {
    this.#show(popup, false);
    unmountExpanded(popup, document.getElementById('previewBudgetContainer')!);
  }

  #show(popup: HTMLElement, isOpen: boolean): void {
    popup.hidden = !isOpen;
    popup.ariaHidden = String(!isOpen);
    popup.classList.toggle('is-budget-popup-open', isOpen);
  }
}
