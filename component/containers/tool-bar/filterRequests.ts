import { chosenFilters, getToolbarDateFilters, getToolbarFilterGroups, readToolbarFilters } from '#core/ledger/toolbarFilters';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { Calendar } from '#core/constants';
import { EventBus } from '#core/eventBus';
import { toTextList } from '#core/state/selections';
import { LOAN_MOVEMENT, NO_SINKING_FUND, SINKING_FUND } from '#domain/ledger/filters';
import { ALL_MONTHS, ALL_YEARS, type FilterGroups } from '#domain/ledger/query';
import { loanChoice } from './filterChoices';
import { openingScope, refreshChoices, setFilterMatchMode, showFilterState, writeFilters, writeScope, writeSearch } from './filterControls';

interface FinancialYearChange {
  /** The first of the years, or 1 for all. */
  year: number;
  years: number[];
  animate: boolean;
  animateGraphs?: boolean;
  skipTransactionRefresh?: boolean;
}

interface BudgetFilter {
  /** Names of categories, or `spendingIn` one year. */
  categories?: readonly string[];
  excludeSinkingFunds?: boolean;
  /** The only years in which the budget stands; without them those in view stay. */
  years?: readonly number[];
}

interface LoanFilter {
  loanId?: number | string | null;
  loanName?: string;
}

interface SinkingFundView {
  sinkingFund?: string;
}

interface SinkingFundRenaming {
  from: string;
  to: string;
}

declare module '#core/eventBus' {
  interface Topics {
    'FinancialYear:Change': FinancialYearChange;
    'ToolBar:ApplyBudgetFilter': BudgetFilter | undefined;
    'ToolBar:ApplyLoanFilter': LoanFilter | undefined;
    'SinkingFund:ViewTransactions': SinkingFundView | undefined;
    /** The stores hold the new name already. */
    'SinkingFund:Renamed': SinkingFundRenaming;
    /** DD/MM/YYYY each. */
    'ToolBar:ShowDays': readonly string[];
    'HeatMap:SpendingMonth': 'heatMap';
    'Budget:PreviewAmountsReveal': void;
  }
}

/** Reloads the ledger with everything else that the tool bar says, so one announcement does for a whole change. */
export function announceYears({ animateGraphs = true } = {}): void {
  const { selectedYears } = getToolbarDateFilters();
  const [year] = selectedYears;
  if (year !== ALL_YEARS) Calendar.VIEW_YEAR = year;
  ChartRegistry.ANIMATION_SEQUENCE = 0;
  EventBus.emit('FinancialYear:Change', { year, years: selectedYears, animate: true, animateGraphs });
}

export function toggleFilterMatchMode(): void {
  const state = readToolbarFilters();
  setFilterMatchMode(state.filterMode === 'all' ? 'any' : 'all');
  if (chosenFilters(state).length > 0) EventBus.emit('Spending:Filter');
  else showFilterState();
}

export function clearCategoryFilters(): void {
  setFilterMatchMode('any');
  writeFilters(() => []);
  EventBus.emit('Budget:PreviewAmountsReveal');
  EventBus.emit('Spending:Filter');
}

/** Back to everything of the month in which the ledger opens. */
export function restFilterOptions(): void {
  refreshChoices();
  writeSearch('');
  writeScope(openingScope());
  setFilterMatchMode('any');
  writeFilters(() => []);
  EventBus.emit('Budget:PreviewAmountsReveal');
  EventBus.emit('Financial:SpendingList', { skipTransactionRefresh: true });
  announceYears();
}

export function applyBudgetCategoryFilter({ categories = [], excludeSinkingFunds = true, years }: BudgetFilter = {}): void {
  const spending = toTextList(categories);
  if (spending.length === 0) return;
  const wanted: FilterGroups = { spending, sinkingFunds: excludeSinkingFunds ? [NO_SINKING_FUND] : [] };
  setFilterMatchMode(excludeSinkingFunds ? 'all' : 'any');
  writeSearch('');
  refreshChoices([], spending);
  writeFilters((group) => wanted[group] ?? []);
  if (!years) return EventBus.emit('Spending:Filter');
  writeScope({ months: getToolbarDateFilters().selectedMonths, years });
  announceYears();
}

/** All payments of one loan, or of all loans. */
export function applyLoanPaymentFilter({ loanId, loanName }: LoanFilter = {}): void {
  const id = Number(loanId);
  const loan = Number.isInteger(id) && id > 0 ? loanChoice(id, loanName) : null;
  refreshChoices(loan ? [loan] : []);
  setFilterMatchMode('any');
  writeSearch('');
  writeScope({ months: [ALL_MONTHS], years: [ALL_YEARS] });
  const filters = [loan?.value ?? `${LOAN_MOVEMENT}all`];
  writeFilters(() => filters);
  announceYears();
}

/** Everything that the fund has ever paid for. */
export function applySinkingFundFilter({ sinkingFund }: SinkingFundView = {}): void {
  if (!sinkingFund) return;
  refreshChoices();
  setFilterMatchMode('any');
  writeSearch('');
  writeScope({ months: [ALL_MONTHS], years: [ALL_YEARS] });
  writeFilters(() => [SINKING_FUND + sinkingFund]);
  announceYears({ animateGraphs: false });
}

/** The ledger goes on showing what the fund pays for. */
export function followRenamedFund({ from, to }: SinkingFundRenaming): void {
  const chosen = getToolbarFilterGroups() ?? {};
  if (!chosen.sinkingFunds?.includes(SINKING_FUND + from)) return;
  refreshChoices();
  const follow = (token: string) => (token === SINKING_FUND + from ? SINKING_FUND + to : token);
  writeFilters((group) => (chosen[group] ?? []).map(follow));
  EventBus.emit('Spending:Filter');
}

/** Every row of these days, and nothing else; without any, of all days again. The heat map stays as it is. */
export function showDays(days: readonly string[]): void {
  const years = [...new Set(days.map((day) => Number(day.split('/')[2])))].sort((first, second) => first - second);
  writeScope({ months: [ALL_MONTHS], years: years.length > 0 ? years : getToolbarDateFilters().selectedYears });
  setFilterMatchMode('any');
  writeFilters(() => []);
  writeSearch(days.join(' | '), [days.length > 0 ? 'date' : 'all']);
  // Panels that follow the months hear of them; the ledger reloads once.
  EventBus.emit('FinancialMonth:Change', { skipTransactionRefresh: true });
  EventBus.emit('HeatMap:SpendingMonth', 'heatMap');
}
