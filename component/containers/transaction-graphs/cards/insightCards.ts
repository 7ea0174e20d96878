import type { CashFlowInsight } from '#domain/ledger/replies';
import { showCardValue } from './cardValue';

/** The cards over a chart: a figure each, and what a click on it does. */
export class InsightCards {
  #insights: readonly CashFlowInsight[] = [];

  constructor(private readonly prefix: 'cashFlow' | 'restEasy') {}

  show(insights: readonly CashFlowInsight[], { fromZero = false } = {}): void {
    this.#insights = insights;
    for (const [index, insight] of insights.entries()) {
      const card = this.cardOf(index);
      if (!card) continue;
      card.className = `cashFlowInsightCard cashFlowInsightCard${insight.tone || 'neutral'}`;
      card.dataset.cashflowAction = insight.action ?? '';
      card.dataset.cashflowDatasets = JSON.stringify(insight.datasets ?? []);
      card.dataset.cashflowMonth = String(insight.month ?? '');
      card.dataset.cashflowYear = String(insight.year ?? '');
      card.role = insight.action ? 'button' : 'presentation';
      card.tabIndex = insight.action ? 0 : -1;
      this.#write(card, 'Label', insight.label);
      this.#write(card, 'Hint', insight.hint);
      const value = this.#part(card, 'Value');
      if (value) showCardValue(value, insight.value, { fromZero, staticClass: 'cashFlowInsightValueStatic' });
    }
    this.markActive([]);
  }

  /** Once the workspace shows, the figures count up. */
  countFromZero(): void {
    if (this.#insights.length > 0) this.show(this.#insights, { fromZero: true });
  }

  /** The view can't be read: neither zeros nor another view's figures would be true. */
  withhold(): void {
    const unknown = { value: '—', hint: '', tone: 'neutral', action: null, datasets: [], month: null, year: null } as const;
    const labels = [...document.querySelectorAll(`[id^="${this.prefix}Insight"][id$="Label"]`)].map(({ textContent }) => textContent ?? '');
    this.show(labels.map((label) => ({ ...unknown, datasets: [], label })));
  }

  insightOf(card: HTMLElement): CashFlowInsight | undefined {
    return this.#insights.find((_insight, index) => this.cardOf(index) === card);
  }

  insightById(id: string): CashFlowInsight | undefined {
    return this.#insights.find((_insight, index) => this.cardOf(index)?.id === id);
  }

  markActive(ids: readonly string[]): void {
    for (const [index, { action }] of this.#insights.entries()) {
      const card = this.cardOf(index);
      if (!card) continue;
      const isActive = ids.includes(card.id);
      card.classList.toggle('isActive', isActive);
      card.classList.toggle('isDisabled', !action);
      // Only a button can be pressed.
      card.ariaPressed = action ? String(isActive) : null;
    }
  }

  cardOf(index: number): HTMLElement | null {
    return document.getElementById(`${this.prefix}Insight${index + 1}`);
  }

  #part(card: HTMLElement, name: string): HTMLElement | null {
    return document.getElementById(card.id + name);
  }

  #write(card: HTMLElement, name: string, text: string): void {
    const part = this.#part(card, name);
    if (part && part.textContent !== text) part.textContent = text;
  }
}
