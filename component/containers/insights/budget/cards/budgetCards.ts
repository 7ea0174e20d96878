import { formatAmount, formatMoney } from '#core/amounts';
import { write } from '#core/elements/write';
import { html } from '#core/markup';
import { nextFrame, reducedMotion } from '#core/motion/motion';
import type { BudgetInsights } from '#domain/budgets';
import { getBudgetCardViewModel, type BudgetCardViewModel } from '../figures/cardModel';
import { countFigures, type CountTo } from '../figures/countFigures';
import { fillTrack } from '../figures/fillTrack';
import { keepPlace } from '../keepPlace';
import type { BudgetMotion } from '../motion';
import { budgetDoughnuts, noBudgets } from '../templates/cardTemplates';

const ENTRY = { duration: 540, easing: 'cubic-bezier(0.22, 1, 0.36, 1)', fill: 'backwards' } as const;
const ENTRY_STEP_MS = 120;
const LAST_STEP = 23;
const EXIT = { duration: 280, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;
const away = { opacity: 0, transform: 'translateY(14px) scale(0.985)' };
const inPlace = { opacity: 1, transform: 'none' };

const list = (): HTMLElement | null => document.getElementById('budgetGraphList');
const cardsOf = (host: ParentNode): HTMLElement[] => [...host.querySelectorAll<HTMLElement>('.budgetDoughnuts')];
const keyOf = (name: string): string => name.trim().toLowerCase();

/** The cards of the expanded workspace, one for each budget. */
export class BudgetCards {
  /** Comes in with the workspace: one card after the other, while figures and tracks grow from nothing. */
  open(insights: BudgetInsights): void {
    const host = list();
    if (!host) return;
    host.replaceChildren();
    this.show(insights, { indicators: true });
    this.#enter(cardsOf(host));
  }

  show(insights: BudgetInsights, { isStatic = false, indicators = false, entryName }: BudgetMotion): void {
    const host = list();
    if (!host) return;
    const before = cardsOf(host);
    const returnFocus = keepPlace(host, '.budgetDropdownIcon');
    const cards = insights.budgetStats.map((stat) => getBudgetCardViewModel(stat, insights));
    const countTo = countFigures(host, isStatic);
    write(host, cards.length ? html`${cards.map((card) => budgetDoughnuts(card, isStatic))}` : noBudgets());
    returnFocus();
    for (const [index, element] of cardsOf(host).entries()) {
      const { name, usagePercent } = cards[index];
      const track = element.querySelector<HTMLElement>('[data-budget_visual]')!;
      const isNew = !before.includes(element);
      // An empty track has to be seen before it can grow.
      if (isNew && indicators) void nextFrame().then(() => fillTrack(track, usagePercent));
      else fillTrack(track, usagePercent);
      countCard(element, cards[index], countTo);
      if (isNew && keyOf(name) === keyOf(entryName ?? '')) this.#enter([element]);
    }
  }

  /** Ends when the card can't be seen any more; the next drawing leaves it out. */
  async animateBudgetCardRemoval(name: string): Promise<void> {
    const card = cardsOf(document).find(({ dataset }) => dataset.budget_card === name);
    if (card && !reducedMotion.matches) await card.animate([inPlace, away], EXIT).finished.catch(() => {});
  }

  #enter(cards: readonly HTMLElement[]): void {
    if (reducedMotion.matches) return;
    cards.forEach((card, index) => card.animate([away, inPlace], { ...ENTRY, delay: Math.min(index, LAST_STEP) * ENTRY_STEP_MS }));
  }
}

function countCard(element: HTMLElement, card: BudgetCardViewModel, countTo: CountTo): void {
  const find = (selector: string) => element.querySelector<HTMLElement>(selector)!;
  countTo(find('[data-budget_spent]'), formatMoney(card.spentValue));
  countTo(find('[data-budget_total]'), formatMoney(card.totalValue));
  countTo(find('[data-budget_visual_balance]'), formatAmount(card.balanceValue));
  countTo(find('[data-budget_visual_percent]'), `${Math.round(card.usagePercent)}%`);
}
