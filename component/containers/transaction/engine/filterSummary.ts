import { formatCount, formatMoney } from '#core/amounts';
import { Calendar, monthNames } from '#core/constants';
import { FinancialState } from '#core/state/financialState';
import { sameList } from '#core/state/selections';
import { isBaselineIncome, type LedgerEntry } from '#domain/ledger/entry';
import { describeSpendingIn, LOAN_MOVEMENT, NO_SINKING_FUND, SINKING_FUND } from '#domain/ledger/filters';
import { cashOf, kindRules } from '#domain/ledger/kinds';
import { ALL_MONTHS, ALL_YEARS, type FilterToken } from '#domain/ledger/query';
import { scopeMatcher } from '#domain/ledger/scope';
import { fromPence, toPence } from '#domain/money';
import { chosenFilters, type LedgerFilterState } from '#core/ledger/toolbarFilters';

export interface FilterSummary {
  eyebrow: string;
  isEmpty: boolean;
  scopeLabel: string;
  activeFilters: string[];
  resultLabel: string;
  headlineAmount: number;
  headlineLabel: string;
  headlineValue: string;
  headlineTone: 'neutral' | 'positive' | 'negative' | 'reserve';
  headlineDetail: string;
}

type Headline = Pick<FilterSummary, 'headlineLabel' | 'headlineTone' | 'headlineDetail'> & { pence: number };

type SummaryScope = Pick<LedgerFilterState, 'selectedMonths' | 'selectedYears' | 'search' | 'filter' | 'filterGroups'>;

/** What the listed rows come to, in words and one figure. */
export function buildFilterSummary(entries: readonly LedgerEntry[], scope: SummaryScope): FilterSummary {
  const counted = countEntries(entries, scope);
  const { pence, ...headline } = buildHeadline(counted);
  const total = counted.cashEntries + counted.creditMovements + counted.reserveMovements;
  const headlineAmount = fromPence(pence);
  return {
    eyebrow: buildSummaryEyebrow(scope),
    isEmpty: total === 0,
    scopeLabel: buildSummaryScopeLabel(scope),
    activeFilters: buildSummaryFilterList(scope.search, chosenFilters(scope)),
    resultLabel: total === 0 ? 'No matching entries' : `${formatCount(total)} matching ${entryWord(total)}`,
    headlineAmount,
    headlineValue: formatMoney(headlineAmount),
    ...headline,
  };
}

function countEntries(entries: readonly LedgerEntry[], { selectedMonths, selectedYears }: SummaryScope) {
  const inScope = scopeMatcher(selectedMonths, selectedYears);
  const sums = {
    opening: 0,
    income: 0,
    spending: 0,
    moved: 0,
    credit: 0,
    reserve: 0,
    cashEntries: 0,
    creditMovements: 0,
    reserveMovements: 0,
  };
  for (const entry of entries) {
    const { ledger, amount, date } = entry;
    const pence = toPence(Number(amount) || 0);
    if (pence === 0 || !ledger || !inScope(date)) continue;
    const { side, account } = kindRules[ledger];
    if (side !== 'none') {
      sums[side] += pence;
      sums.moved += Math.abs(pence);
      if (isBaselineIncome(entry)) sums.opening += pence;
      sums.cashEntries++;
    } else if (account === 'reserve') {
      sums.reserve += pence;
      sums.reserveMovements++;
    } else if (account === 'borrowed') {
      sums.credit += Math.abs(cashOf(entry));
      sums.creditMovements++;
    }
  }
  return sums;
}

function buildHeadline(counted: ReturnType<typeof countEntries>): Headline {
  const { opening, income, spending, moved, credit, reserve, cashEntries, creditMovements, reserveMovements } = counted;
  const money = (pence: number): string => formatMoney(fromPence(pence));
  const excluded = credit > 0 ? ` Excludes ${money(credit)} in credit movements.` : '';
  // Overview, graphs and report don't take it for income.
  const included = opening !== 0 ? ` Includes your opening balance of ${money(opening)}.` : '';
  const across = `across ${formatCount(cashEntries)} ${entryWord(cashEntries)}.${included}${excluded}`;
  if (cashEntries === 0 && reserveMovements > 0) {
    const detail = `Visible reserve movement across ${formatCount(reserveMovements)} ${entryWord(reserveMovements)}.`;
    return { pence: reserve, headlineLabel: 'Rava Devi movement', headlineTone: 'reserve', headlineDetail: detail };
  }
  if (cashEntries === 0 && creditMovements > 0) {
    const detail = `Only credit movements match this view.${excluded}`;
    return { pence: 0, headlineLabel: 'Movement total', headlineTone: 'neutral', headlineDetail: detail };
  }
  if (cashEntries === 0) {
    const detail = 'Adjust category, month, year, or search to widen the results.';
    return { pence: 0, headlineLabel: 'Filtered total', headlineTone: 'neutral', headlineDetail: detail };
  }
  if (income > 0 && spending === 0)
    return { pence: income, headlineLabel: 'Income total', headlineTone: 'positive', headlineDetail: `Visible inflow ${across}` };
  if (spending > 0 && income === 0)
    return { pence: spending, headlineLabel: 'Outgoing total', headlineTone: 'negative', headlineDetail: `Visible outflow ${across}` };
  const net = income - spending;
  return {
    pence: net,
    headlineLabel: 'Net movement',
    headlineTone: net > 0 ? 'positive' : net < 0 ? 'negative' : 'neutral',
    headlineDetail: `${money(moved)} moved ${across}`,
  };
}

const entryWord = (count: number): string => (count === 1 ? 'entry' : 'entries');

function buildSummaryScopeLabel({
  selectedMonths: months,
  selectedYears: years,
}: Pick<SummaryScope, 'selectedMonths' | 'selectedYears'>): string {
  const month = months.includes(ALL_MONTHS) ? 'All Months' : months.length === 1 ? monthNames[months[0] - 1] : `${months.length} Months`;
  const year = years.includes(ALL_YEARS) ? 'All Years' : years.length === 1 ? years[0] : `${years.length} Years`;
  return `${month} ${year}`;
}

function buildSummaryEyebrow(scope: SummaryScope): string {
  const isNow = sameList(scope.selectedMonths, [Calendar.MONTH]) && sameList(scope.selectedYears, [Calendar.THIS_YEAR]);
  return isNow && !scope.search.trim() && chosenFilters(scope).length === 0 ? 'Cashflow Summary' : 'Filter Summary';
}

/** At most three chips; what doesn't fit is counted in one of them, and a search always shows. */
export function buildSummaryFilterList(search: string, filters: readonly FilterToken[]): string[] {
  const names = filters.map(normaliseSummaryFilter);
  const text = search.trim();
  const room = text ? 2 : 3;
  const shown = names.length > room ? [...names.slice(0, room - 1), `+${names.length - room + 1} more`] : names;
  return text ? [...shown, `Search: ${text}`] : shown;
}

const filterNames: Record<string, string> = {
  allIncome: 'Income',
  allSpending: 'Spending',
  Credit: 'Credit cards',
  Debit: 'Debit cards',
  'creditMovement::all': 'Credit movements',
  'creditMovement::repayment': 'Credit repayments',
  'creditMovement::cash_advance': 'Credit advances',
  'loanMovement::all': 'Loan payments',
  'loanMovement::scheduled': 'Regular loan repayments',
  'loanMovement::overpayment': 'Loan overpayments',
  'restEasy::all': 'Rava Devi movements',
  'restEasy::interest': 'Interest added',
  'restEasy::emergency_added': 'Emergency added',
  'restEasy::emergency_withdrawn': 'Emergency withdrawn',
  [NO_SINKING_FUND]: 'No Sinking Fund',
};

const ONE_LOAN = `${LOAN_MOVEMENT}loan:`;

function normaliseSummaryFilter(token: FilterToken): string {
  if (Object.hasOwn(filterNames, token)) return filterNames[token];
  if (token.startsWith(SINKING_FUND)) return `Sinking Fund: ${token.slice(SINKING_FUND.length)}`;
  if (!token.startsWith(ONE_LOAN)) return describeSpendingIn(token) ?? token;
  const id = token.slice(ONE_LOAN.length);
  const loan = FinancialState.LOANS.LIST.find((known) => Number(known.id) === Number(id));
  return `Loan payments: ${loan?.name || `#${id}`}`;
}
