import { formatAmount, formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { html } from '#core/markup';
import { nextFrame, reducedMotion } from '#core/motion/motion';
import type { BudgetInsights, BudgetStat } from '#domain/budgets';
import { getBudgetCardViewModel, type BudgetCardViewModel } from '../figures/cardModel';
import { countFigures, type CountTo } from '../figures/countFigures';
import type { BudgetMotion } from '../motion';
import { setTone } from '../preview/previewRows';
import { rewriteList } from '../rewriteList';
import { budgetDoughnutInsights, budgetDoughnuts, noBudgets } from '../templates/cardTemplates';
import { trackWidths } from '../templates/previewTemplates';

const ENTRY = { duration: 540, easing: 'cubic-bezier(0.22, 1, 0.36, 1)', fill: 'backwards' } as const;
const ENTRY_STEP_MS = 120;
const LAST_STEP = 23;
const EXIT = { duration: 280, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'forwards' } as const;
const away = { opacity: 0, transform: 'translateY(14px) scale(0.985)' };
const inPlace = { opacity: 1, transform: 'none' };

/** Cards with the same structure are changed in place, so that their figures count on from where they stand. */
function structureOf(stats: readonly BudgetStat[]): string {
  return JSON.stringify(stats.map(({ name, categories, years }) => [name, [...categories].sort(), years]));
}

const list = (): HTMLElement | null => document.getElementById('budgetGraphList');
const cardsOf = (host: ParentNode): HTMLElement[] => [...host.querySelectorAll<HTMLElement>('.budgetDoughnuts')];
const keyOf = (name: string): string => name.trim().toLowerCase();

/** The cards of the expanded workspace, one for each budget. */
export class BudgetCards {
  #structure = '';

  /** Comes in with the workspace: one card after the other, while figures and tracks grow from nothing. */
  open(insights: BudgetInsights): void {
    const host = list();
    if (!host) return;
    this.#structure = '';
    host.replaceChildren();
    this.show(insights, { indicators: true });
    this.#enter(cardsOf(host));
  }

  show(insights: BudgetInsights, { isStatic = false, indicators = false, entryName }: BudgetMotion): void {
    const host = list();
    if (!host) return;
    const stats = insights.budgetStats;
    const cards = stats.map((stat) => getBudgetCardViewModel(stat, insights));
    const countTo = countFigures(host, isStatic);
    const structure = structureOf(stats);
    const isNew = structure !== this.#structure || cardsOf(host).length !== cards.length;
    this.#structure = structure;
    if (isNew) {
      rewriteList(host, cards.length ? html`${cards.map((card) => budgetDoughnuts(card, !indicators))}` : noBudgets(), entryName);
      const entering = entryName && cardsOf(host).find(({ dataset }) => keyOf(dataset.budget_card!) === keyOf(entryName));
      if (entering) this.#enter([entering]);
    }
    cardsOf(host).forEach((element, index) => {
      const { usagePercent } = cards[index];
      // An empty track has to be seen before it can grow.
      if (isNew && indicators) void nextFrame().then(() => fillTrack(element, usagePercent));
      else fillTrack(element, usagePercent);
      updateCard(element, cards[index], isStatic, countTo);
    });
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

/** What the cards show below their track, so that only news are written. */
const shownInsights = new WeakMap<HTMLElement, string>();

function updateCard(element: HTMLElement, card: BudgetCardViewModel, isStatic: boolean, countTo: CountTo): void {
  const find = <E extends HTMLElement>(selector: string): E => element.querySelector<E>(selector)!;
  countTo(find('[data-budget_spent]'), formatMoney(card.spentValue));
  countTo(find('[data-budget_total]'), formatMoney(card.totalValue));
  countTo(find('[data-budget_visual_balance]'), formatAmount(card.balanceValue));
  countTo(find('[data-budget_visual_percent]'), `${Math.round(card.usagePercent)}%`);

  find('[data-budget_visual_balance_label]').textContent = card.balanceCaption;
  const insights = budgetDoughnutInsights(card);
  if (shownInsights.get(element) !== insights.text) new UiElement(find('[data-budget_card_insights]')).html(insights);
  shownInsights.set(element, insights.text);
  const status = find('[data-budget_status]');
  status.textContent = card.statusLabel;
  const visual = find('[data-budget_visual]');
  for (const part of [status, visual]) setTone(part, card.statusTone);
  visual.classList.toggle('is-static', isStatic);
  visual.classList.toggle('is-overflowing', card.usagePercent > 100);
  const period = find<HTMLElementTagNameMap['custom-select']>('.previewBudgetPeriodSelect');
  if (period.value !== card.activePeriod) period.value = card.activePeriod;
}

function fillTrack(card: HTMLElement, usagePercent: number): void {
  const { fill, overflow } = trackWidths(usagePercent);
  const { style } = card.querySelector<HTMLElement>('[data-budget_visual]')!;
  style.setProperty('--budget-usage-pct', `${fill}%`);
  style.setProperty('--budget-overflow-pct', `${overflow}%`);
}
