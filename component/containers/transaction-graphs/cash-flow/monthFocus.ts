import { writeScope } from '#containers/tool-bar/filterControls';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { UiEvents } from '#core/elements/uiEvents';
import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { sameList } from '#core/state/selections';
import { bringLedgerIntoView } from '../ledgerInView';

interface Scope {
  months: number[];
  years: number[];
}

interface Focus {
  cardId: string;
  month: number;
  year: number;
}

/** Leads the whole workspace to the month of a card, and back to what it showed before. */
export class MonthFocus {
  #focus: Focus | null = null;
  #before: Scope | null = null;

  get cardId(): string | null {
    return this.#focus?.cardId ?? null;
  }

  /** From one card straight to another, the way back still leads to where the first began. */
  toggle(focus: Focus): void {
    if (this.isOn(focus)) {
      const before = this.#before;
      this.forget();
      if (before) goTo(before);
      return;
    }
    if (!this.#focus || !this.#isShown()) this.#before = shownScope();
    this.#focus = focus;
    goTo({ months: [focus.month], years: [focus.year] });
    bringLedgerIntoView();
  }

  isOn({ cardId, month, year }: Focus): boolean {
    return this.#focus?.cardId === cardId && this.#focus.month === month && this.#focus.year === year;
  }

  /** Once the user has gone elsewhere, there is no way back to offer. */
  reconcile(): void {
    if (this.#focus && !this.#isShown()) this.forget();
  }

  forget(): void {
    this.#focus = null;
    this.#before = null;
  }

  #isShown(): boolean {
    const { months, years } = shownScope();
    return this.#focus !== null && sameList(months, [this.#focus.month]) && sameList(years, [this.#focus.year]);
  }
}

function shownScope(): Scope {
  const { selectedMonths: months, selectedYears: years } = getToolbarDateFilters();
  return { months, years };
}

/** The tool bar announces the change as it does the user's own: years bring the months along. */
function goTo(scope: Scope): void {
  const shown = shownScope();
  writeScope(scope);
  ChartRegistry.ANIMATION_SEQUENCE = 0;
  if (!sameList(scope.years, shown.years)) UiEvents.dispatch(document.getElementById('selectYear'), 'change');
  else if (!sameList(scope.months, shown.months)) UiEvents.dispatch(document.getElementById('monthSelectSpending'), 'change');
}
