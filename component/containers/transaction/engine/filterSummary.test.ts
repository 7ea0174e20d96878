import { beforeEach, expect, test } from 'vitest';
import { Calendar } from '#core/constants';
import { readToolbarFilters, type LedgerFilterState } from '#core/ledger/toolbarFilters';
import type { RestEasyMovement } from '#domain/ledger/entry';
import { buildFilterSummary, buildSummaryFilterList } from './filterSummary';
import { toProcessQuery } from './ledgerQuery';
import { getRestEasyTransactionEntries } from './reserveRows';

/** Stands in for the tool bar's controls: anything with a value. */
function setControls(values: Record<string, unknown>): void {
  document.body.replaceChildren(
    ...Object.entries(values).map(([id, value]) => Object.assign(document.createElement('div'), { id, value })),
  );
}

beforeEach(() => setControls({}));

test('without a tool bar the ledger shows the present month', () => {
  const { MONTH, THIS_YEAR } = Calendar;
  const scope = { selectedMonths: [MONTH], selectedYears: [THIS_YEAR], dateMonth: MONTH, viewYear: THIS_YEAR };
  expect(readToolbarFilters()).toEqual({
    ...scope,
    search: '',
    searchFields: ['all'],
    filter: 'none',
    filterMode: 'any',
    filterGroups: null,
  });
});

test('the tool bar decides what is asked for; the reserve’s own filters stay on the page', () => {
  setControls({
    monthSelectSpending: ['3', '0', '5'],
    selectYear: ['2025', '2024'],
    searchSpending: '  coffee ',
    searchFields: ['name'],
    selectCategory: ['none', 'Groceries', 'restEasy::interest'],
    filterSpendingCategories: ['Groceries'],
    filterRestEasyMovements: ['restEasy::interest'],
    filterCards: ['toolbarFilterNone::card'],
  });
  const mode = document.createElement('button');
  mode.id = 'toolbarFilterMatchMode';
  mode.dataset.filterMatchMode = 'all';
  document.body.append(mode);
  expect(JSON.stringify(toProcessQuery(readToolbarFilters()))).toBe(
    '{"month":[0],"months":[0],"viewYear":[2025,2024],"viewYears":[2025,2024],"search":"coffee","searchFields":["name"],' +
      '"filter":"Groceries","filterMode":"all","filterGroups":{"spending":["Groceries"]},"includeDpaAllocations":false,"currency":"£"}',
  );
});

const movements: RestEasyMovement[] = [
  { id: 1, name: 'Interest', amount: 4.2, date: '01/03/2025' },
  { id: 2, name: 'Emergency Fund', amount: 100, date: '02/03/2025' },
  { id: 3, reserveType: 'Emergency Fund', amount: -50, date: '03/03/2025' },
  { id: 4, amount: 1, date: '03/04/2024' },
];

const everything: LedgerFilterState = {
  selectedMonths: [0],
  selectedYears: [2025],
  dateMonth: 0,
  viewYear: 2025,
  search: '',
  searchFields: ['all'],
  filter: 'none',
  filterMode: 'any',
  filterGroups: null,
};

test.each<[Partial<LedgerFilterState>, number[]]>([
  [{}, [1, 2, 3]],
  [{ selectedMonths: [4], selectedYears: [1] }, [4]],
  [{ filter: 'restEasy::interest' }, [1]],
  [{ filterGroups: { restEasy: ['restEasy::emergency_withdrawn', 'restEasy::interest'] }, filterMode: 'all' }, [1, 3]],
  [{ filter: 'Groceries' }, []],
  [{ filter: ['Groceries', 'restEasy::all'] }, [1, 2, 3]],
  [{ filter: ['Groceries', 'restEasy::all'], filterMode: 'all' }, []],
  [{ search: 'RAVA devi' }, [1, 2, 3]],
  [{ search: 'rava devi', searchFields: ['amount'] }, []],
  [{ search: 'withdrawn' }, [3]],
  [{ search: '4.20 | 02/03/2025' }, [1, 2]],
  [{ search: '50', searchFields: ['price'] }, []],
])('of the reserve, %j shows exactly its movements', (state, expected) => {
  expect(getRestEasyTransactionEntries(movements, { ...everything, ...state }).map(({ id }) => id)).toEqual(expected);
});

const row = (ledger: string, amount: number) => ({ id: 1, ledger, amount, date: '05/03/2025', name: 'a', category: 'b' }) as never;

test.each([
  [[], 'No matching entries', 0, 'Filtered total', 'neutral'],
  [[row('Spending', 40), row('Income', 100), row('Spending', 0)], '2 matching entries', 60, 'Net movement', 'positive'],
  [[row('Spending', 0.1), row('Spending', 0.2), row('CreditRepay', 9)], '3 matching entries', 0.3, 'Outgoing total', 'negative'],
  [[row('LoanRepay', 30), row('Income', 30)], '2 matching entries', 0, 'Net movement', 'neutral'],
  [[row('CreditRepay', 9)], '1 matching entry', 0, 'Movement total', 'neutral'],
  [[row('RestEasy', 9), row('RestEasy', -20)], '2 matching entries', -11, 'Rava Devi movement', 'reserve'],
])('the headline is what the listed rows come to: %j', (entries, resultLabel, headlineAmount, headlineLabel, headlineTone) => {
  expect(buildFilterSummary(entries, everything)).toMatchObject({ resultLabel, headlineAmount, headlineLabel, headlineTone });
});

test.each([
  [1000, '£960.00', '£1,040.00 moved across 2 entries. Includes your opening balance of £1,000.00.'],
  [-850, '-£890.00', '£890.00 moved across 2 entries. Includes your opening balance of -£850.00.'],
])('the headline of a first month says that the opening balance of %d is in it', (balance, value, detail) => {
  const opening = { ...(row('Income', balance) as object), name: 'baseline', category: 'baseline' } as never;
  const { headlineValue, headlineDetail } = buildFilterSummary([opening, row('Spending', 40)], everything);
  expect([headlineValue, headlineDetail]).toEqual([value, detail]);
});

test('the chips name what they can and count the rest, and a search is always among them', () => {
  const filters = ['allIncome', 'Groceries', 'loanMovement::loan:7', 'sinkingFund::Holiday'];
  expect(buildSummaryFilterList('', filters)).toEqual(['Income', 'Groceries', '+2 more']);
  expect(buildSummaryFilterList(' tea ', filters)).toEqual(['Income', '+3 more', 'Search: tea']);
  expect(buildSummaryFilterList('', filters.slice(2))).toEqual(['Loan payments: #7', 'Sinking Fund: Holiday']);
});
