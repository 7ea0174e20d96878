import type { BudgetInsights, BurnGraphMode } from '#domain/budgets';

/** Whether the lines of the graph are months or years. The choice holds until other months or years are looked at. */
export class GraphMode {
  #mode: BurnGraphMode = 'yearly';
  #scope = '';

  of({ scopeMonths, scopeYears }: BudgetInsights): BurnGraphMode {
    const scope = JSON.stringify([scopeMonths, scopeYears]);
    if (scope !== this.#scope) this.#mode = 'yearly';
    this.#scope = scope;
    return scopeMonths.length === 12 && scopeYears.length > 1 ? this.#mode : 'monthly';
  }

  toggle(): void {
    this.#mode = this.#mode === 'yearly' ? 'monthly' : 'yearly';
  }
}
