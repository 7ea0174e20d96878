import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import { Calendar } from '#core/constants';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { normaliseFilterOptions } from '#core/state/filterOptions';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import '../../../ui/styles/main.css';
import { ToolBar } from './tool-bar';
import { handleAppMenuToolbarAction, handleAppShortcutAction } from './toolbarActions';

type Select = HTMLElementTagNameMap['custom-select'];
const byId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const select = (id: string) => byId<Select>(id);
const pick = (id: string, value: string | number) => select(id).selectValue(String(value));
const change = (id: string, value: unknown) => {
  select(id).value = value;
  select(id).dispatchEvent(new Event('change', { bubbles: true }));
};
const type = (text: string) => {
  byId<HTMLInputElement>('searchSpending').value = text;
  byId('searchSpending').dispatchEvent(new Event('input', { bubbles: true }));
};

/** What makes the ledger load anew. */
const reloads = ['Spending:Search', 'Spending:Filter', 'FinancialMonth:Change', 'FinancialYear:Change'] as const;
let heard: string[] = [];
const { THIS_YEAR, MONTH } = Calendar;

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  document.body.classList.add('inWorkspace');
  UserState.CATEGORIES.SPENDING = ['Groceries', 'Transport', 'Refund'];
  UserState.CATEGORIES.INCOME = ['Salary', 'Refund'];
  UserState.CARDS.DEBIT = ['Monzo'];
  FinancialState.TRANSACTION.FILTER_OPTIONS = normaliseFilterOptions({ Spending: { cards: ['Old card'], regions: ['Spain'] } });
  FinancialState.SINKING_FUND.GOALS = { Holiday: 100 };
  FinancialState.YEARS = ['2023'];
  expect(await loadContainers([{ container: ToolBar }])).toBe(true);
  for (const topic of reloads) EventBus.subscribe(topic, () => heard.push(topic));
});

beforeEach(() => {
  byId('restFilterOptions').click();
  heard = [];
});

afterEach(() => vi.restoreAllMocks());

test('what is typed over the days of the heat map is looked for everywhere, but where the user says so', () => {
  EventBus.emit('ToolBar:ShowDays', ['14/08/2023']);
  expect(readToolbarFilters().searchFields).toEqual(['date']);
  type('tesco');
  expect(readToolbarFilters()).toMatchObject({ search: 'tesco', searchFields: ['all'] });
  change('searchFields', ['date']);
  type('14/08');
  expect(readToolbarFilters().searchFields).toEqual(['date']);
});

test.each<[string, () => void, string, Partial<ReturnType<typeof readToolbarFilters>>]>([
  [
    'a choice in a group',
    () => pick('filterRegions', 'Spain'),
    'Spending:Filter',
    { filter: 'Spain', filterGroups: { regions: ['Spain'] } },
  ],
  ['a card that only old rows have', () => pick('filterCards', 'Old card'), 'Spending:Filter', { filterGroups: { cards: ['Old card'] } }],
  [
    'a filter written by another panel',
    () => change('selectCategory', ['Refund']),
    'Spending:Filter',
    { filter: 'Refund', filterGroups: { spending: ['Refund'], income: ['Refund'] } },
  ],
  [
    'a budget',
    () => EventBus.emit('ToolBar:ApplyBudgetFilter', { categories: ['Groceries', 'Transport'] }),
    'Spending:Filter',
    { filterMode: 'all', filterGroups: { spending: ['Groceries', 'Transport'], sinkingFunds: ['sinkingFund::__none'] } },
  ],
  [
    'a loan',
    () => EventBus.emit('ToolBar:ApplyLoanFilter', { loanId: 7, loanName: 'Car' }),
    'FinancialYear:Change',
    { filter: 'loanMovement::loan:7', selectedMonths: [0], selectedYears: [1], search: '' },
  ],
  [
    'a sinking fund',
    () => EventBus.emit('SinkingFund:ViewTransactions', { sinkingFund: 'Holiday' }),
    'FinancialYear:Change',
    { filter: 'sinkingFund::Holiday', selectedMonths: [0], selectedYears: [1] },
  ],
  ['a search', () => type(' tesco '), 'Spending:Search', { search: 'tesco' }],
  ['a field to search', () => pick('searchFields', 'name'), 'Spending:Search', { searchFields: ['name'] }],
  ['all months', () => pick('monthSelectSpending', 0), 'FinancialMonth:Change', { selectedMonths: [0] }],
  ['all years', () => pick('selectYear', 1), 'FinancialYear:Change', { selectedYears: [1] }],
])('%s reloads the ledger once, and so does going back', (_name, act, topic, expected) => {
  type('before');
  heard = [];
  act();
  expect(heard).toEqual([topic]);
  expect(readToolbarFilters()).toMatchObject(expected);
  expect(byId('toolbarRestFiltersControl').dataset.shown).toBe('true');

  byId('restFilterOptions').click();
  expect(heard).toEqual([topic, 'FinancialYear:Change']);
  const isPlain = { search: '', searchFields: ['all'], filter: 'none', filterGroups: null, filterMode: 'any' };
  expect(readToolbarFilters()).toMatchObject({ ...isPlain, selectedMonths: [MONTH], selectedYears: [THIS_YEAR] });
  expect(byId('toolbarRestFiltersControl').dataset.shown).toBe('false');
});

test('the button counts the filters, and matching all of none asks for no reload', () => {
  const label = () => byId('toolbarFilterToggle').innerText.replaceAll(/\s+/g, ' ').trim();
  byId('toolbarFilterMatchMode').click();
  expect([heard, label(), byId<HTMLButtonElement>('clearToolbarFilters').disabled]).toEqual([[], 'Filters', false]);
  pick('filterCards', 'Old card');
  pick('filterSpendingCategories', 'Groceries');
  byId('toolbarFilterMatchMode').click();
  for (const _ of ['open', 'close']) byId('toolbarFilterToggle').click();
  expect([heard.length, label(), byId('toolbarFilterToggle').classList.contains('is-active')]).toEqual([3, '2 filters', true]);
  byId('clearToolbarFilters').click();
  expect([heard.length, label(), readToolbarFilters().filterGroups]).toEqual([4, 'Filters', null]);
});

test('offers this year from its first day on, and follows the ledger without losing the choice', () => {
  const years = () => select('selectYear').options.map(({ value }) => value);
  expect(years()).toEqual(['1', String(THIS_YEAR), '2023']);
  pick('selectYear', 2023);
  pick('selectYear', THIS_YEAR);
  FinancialState.YEARS = ['2024'];
  vi.spyOn(Calendar, 'THIS_YEAR', 'get').mockReturnValue(THIS_YEAR + 1);
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  expect(years()).toEqual(['1', String(THIS_YEAR + 1), '2024', '2023']);
  expect(select('selectYear').value).toEqual(['2023']);
  FinancialState.YEARS = ['2023'];
});

test('a filter whose name has gone from the stores is dropped, and the ledger told', () => {
  pick('filterSinkingFunds', 'sinkingFund::Holiday');
  FinancialState.SINKING_FUND.GOALS = { Roof: 100 };
  EventBus.emit('SinkingFund:Change');
  expect(heard).toEqual(['Spending:Filter', 'Spending:Filter']);
  expect(readToolbarFilters().filter).toBe('none');
  FinancialState.SINKING_FUND.GOALS = { Holiday: 100 };
});

test('spending of a single year is on offer for as long as it is chosen', () => {
  const spending = ['Groceries', 'spendingIn::2023::Transport'];
  EventBus.emit('ToolBar:ApplyBudgetFilter', { categories: spending });
  EventBus.emit('SinkingFund:Change');
  expect([readToolbarFilters().filterGroups?.spending, heard]).toEqual([spending, ['Spending:Filter']]);
  expect(select('filterSpendingCategories').options.at(-1)?.text).toBe('Transport in 2023');
  byId('clearToolbarFilters').click();
  EventBus.emit('SinkingFund:Change');
  expect(select('filterSpendingCategories').options.at(-1)?.text).not.toContain('2023');
});

test('a filter follows its fund to another name', () => {
  pick('filterSinkingFunds', 'sinkingFund::Holiday');
  pick('filterCards', 'Old card');
  FinancialState.SINKING_FUND.GOALS = { Trip: 100 };
  EventBus.emit('SinkingFund:Renamed', { from: 'Holiday', to: 'Trip' });
  EventBus.emit('SinkingFund:Change');
  expect(heard).toEqual(Array(3).fill('Spending:Filter'));
  expect(readToolbarFilters().filterGroups).toEqual({ sinkingFunds: ['sinkingFund::Trip'], cards: ['Old card'] });
  FinancialState.SINKING_FUND.GOALS = { Holiday: 100 };
  EventBus.emit('SinkingFund:Change');
});

test('months and years name the keys that choose them, where these mean no month', () => {
  FinancialState.YEARS = ['2023', '2012'];
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  const keys = (id: string) => Object.fromEntries(select(id).options.map(({ text, shortcut }) => [text, shortcut]));
  expect(keys('monthSelectSpending')).toMatchObject({ 'All Months': 'mod+0', December: 'mod+12' });
  expect(keys('selectYear')).toMatchObject({ 'All Years': 'mod+00', 2023: 'mod+23', 2012: '' });
  FinancialState.YEARS = ['2023'];
});

test.each([
  ['clearToolbarFilters', 'toolbarFilterMatchMode'],
  ['restFilterOptions', 'selectYear'],
])('%s leaves, and the focus goes on to its neighbour', async (leaving, neighbour) => {
  EventBus.emit('Shortcut:filterTransaction');
  pick('filterSpendingCategories', 'Groceries');
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('filterSpendingCategories'));
  await vi.waitFor(() => expect(getComputedStyle(byId('toolbarRestFiltersControl')).visibility).toBe('visible'));
  byId(leaving).focus();
  byId(leaving).click();
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(neighbour));
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
});

test('one panel is open at a time; lists of its selects belong to it, and Escape gives the focus back', async () => {
  const isOpen = (name: string) => byId(`toolbar${name}Toggle`).ariaExpanded === 'true' && !byId(`toolbar${name}Dropdown`).inert;
  (document.activeElement as HTMLElement).blur();
  EventBus.emit('Shortcut:searchTransaction');
  await vi.waitFor(() => expect(document.activeElement).toBe(byId('searchSpending')));
  byId('toolbarFilterToggle').click();
  expect([isOpen('Search'), isOpen('Filter')]).toEqual([false, true]);

  await vi.waitFor(() => expect(document.activeElement).toBe(select('filterSpendingCategories')));
  select('filterSpendingCategories').openDropdown();
  select('filterSpendingCategories')._dropdown.click();
  expect(isOpen('Filter')).toBe(true);
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect([isOpen('Filter'), document.activeElement]).toEqual([false, byId('toolbarFilterToggle')]);

  byId('toolbarFilterToggle').click();
  document.body.click();
  expect(isOpen('Filter')).toBe(false);
});

test('whoever searches while typing elsewhere goes on there, and Escape closes nothing else', async () => {
  const payment = document.body.appendChild(document.createElement('input'));
  const closed = vi.fn();
  document.addEventListener('keydown', ({ defaultPrevented }) => !defaultPrevented && closed(), { once: true });
  payment.focus();
  EventBus.emit('Shortcut:searchTransaction');
  await vi.waitFor(() => expect(document.activeElement).toBe(byId('searchSpending')));
  await userEvent.keyboard('{Escape}');
  expect([document.activeElement, closed.mock.calls]).toEqual([payment, []]);
  payment.remove();
});

test('Tab leads out of the filters to what comes next, and closes them', async () => {
  byId('toolbarFilterToggle').click();
  await vi.waitFor(() => expect(document.activeElement).toBe(select('filterSpendingCategories')));
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect([document.activeElement, byId('toolbarFilterDropdown').inert]).toEqual([byId('toolbarFilterToggle'), true]);
  byId('toolbarFilterToggle').click();
  await vi.waitFor(() => expect(document.activeElement).toBe(select('filterSpendingCategories')));
  byId('toolbarFilterMatchMode').focus();
  await userEvent.keyboard('{Tab}');
  expect([document.activeElement, byId('toolbarFilterDropdown').inert]).toEqual([byId('toolbarPresetToggle'), true]);
});

test('expanded workspaces bring their own controls', () => {
  const isShown = (selector: string) => document.querySelector(selector)!.checkVisibility();
  const asked: unknown[] = [];
  EventBus.subscribe('Loans:ToolbarAction', ({ action }) => asked.push(action));
  EventBus.subscribe('Loans:CollapseRequested', () => asked.push('collapse'));
  EventBus.emit('ToolBar:Context', { mode: 'loans-expanded', view: 'loans', loanHasLoans: false });
  for (const button of document.querySelectorAll<HTMLElement>('.toolbarLoanAction, #toolbarCollapseFiscal')) button.click();
  expect(asked).toEqual(['loans', 'collapse']);
  expect(['#toolbarSearchToggle', '#monthSelectSpending', '#newBudget'].map(isShown)).toEqual([false, false, false]);

  EventBus.emit('ToolBar:Context', { mode: 'budget-expanded', view: 'budget' });
  expect(['#toolbarSearchToggle', '#monthSelectSpending', '#newBudget'].map(isShown)).toEqual([false, true, true]);
  EventBus.emit('ToolBar:Context');
  expect(['#toolbarSearchToggle', '#toolbarCollapseFiscal'].map(isShown)).toEqual([true, false]);
});

test('shows no button and no menu entry before its panel exists', async () => {
  const entries = () => select('selectLedger').visibleOptions.map(({ text }) => text);
  expect([byId('settings').checkVisibility(), byId('selectLedger').checkVisibility(), entries()]).toEqual([false, false, []]);
  for (const tag of ['settings-container', 'bulk-edit-container', 'bulk-import-container'])
    customElements.define(tag, class extends HTMLElement {});
  await vi.waitFor(() => expect(entries()).toEqual(['Bulk', 'Edit', 'Import']));
  expect([byId('settings').checkVisibility(), byId('selectLedger').checkVisibility(), byId('openDocs').checkVisibility()]).toEqual([
    true,
    true,
    false,
  ]);

  const opened = new Promise((resolve) => EventBus.subscribe('Bulk:OpenEdit', () => resolve(select('selectLedger').value)));
  pick('selectLedger', 'bulkEdit');
  expect(await opened).toBe('default');
});

test('says why there is no monthly report, and how many notifications are unread', () => {
  const answers: unknown[] = [];
  EventBus.subscribe('MonthlyReport:OpenLatest', () => answers.push('opened'));
  EventBus.subscribe('Notification:Show', ({ title }) => answers.push(title));
  for (const state of [null, { hasReports: false }, { hasReports: true, error: 'offline' }, { hasReports: true }]) {
    if (state) EventBus.emit('MonthlyReport:Availability', state);
    byId('openMonthlyReport').click();
  }
  expect(answers).toEqual(['opened', 'No Reports Available', 'Reports Unavailable', 'opened']);

  EventBus.emit('Notification:HistoryChanged', { unreadCount: 3, open: false } as never);
  expect([byId('openNotifications').ariaLabel, byId('openNotifications').dataset.unread]).toEqual(['Notifications, 3 unread', 'true']);
});

test('who searches or filters sees the payments, whatever stood in their place', () => {
  const table = document.body.appendChild(Object.assign(document.createElement('div'), { id: 'transactionTable', hidden: true }));
  const opened = vi.fn(() => (table.hidden = false));
  const stop = EventBus.subscribe('BankSync:OpenCashflow', opened);
  type('tesco');
  table.hidden = true;
  pick('filterCards', 'Monzo');
  pick('monthSelectSpending', 3);
  expect(opened).toHaveBeenCalledTimes(2);
  stop();
  table.remove();
});

test('a workspace left open goes on with the new month, unless somebody is at work in it or looks at another one', () => {
  let minutes = 0;
  const start = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => start + minutes * 60_000);
  const comeBackIn = (month: number, after: number) => {
    vi.spyOn(Calendar, 'THIS_YEAR', 'get').mockReturnValue(THIS_YEAR + 1);
    vi.spyOn(Calendar, 'MONTH', 'get').mockReturnValue(month);
    minutes += after;
    document.dispatchEvent(new Event('pointermove'));
    const { selectedMonths, selectedYears } = readToolbarFilters();
    return [...selectedMonths, ...selectedYears, ...heard.splice(0)];
  };
  document.dispatchEvent(new Event('pointermove'));
  expect(comeBackIn(1, 1)).toEqual([MONTH, THIS_YEAR]);
  expect(comeBackIn(1, 480)).toEqual([1, THIS_YEAR + 1, 'FinancialYear:Change']);
  select('monthSelectSpending').setValue([4]);
  expect(comeBackIn(2, 480)).toEqual([4, THIS_YEAR + 1]);
  expect(byId('toolbarRestFiltersControl').dataset.shown).toBe('true');
});

test('the desktop’s menu and keys reach nothing under a tour or a dialog, nor while the network is away', () => {
  const asked: unknown[] = [];
  const removers = [
    EventBus.subscribe('Shortcut:ToggleTransInputs', (mode) => asked.push(mode)),
    EventBus.subscribe('Settings:OpenTab', ({ tab }) => asked.push(tab)),
  ];
  const ask = () => {
    handleAppShortcutAction('restEasyEntry');
    handleAppMenuToolbarAction('bugReport');
    return asked.splice(0);
  };
  EventBus.set('ProductTour:Active', true);
  expect(ask()).toEqual([]);
  EventBus.set('ProductTour:Active', false);
  document.body.dataset.network_status = 'offline';
  expect(ask()).toEqual([]);
  document.body.dataset.network_status = 'online';
  const dialog = document.body.appendChild(document.createElement('div'));
  dialog.className = 'dialog-backdrop';
  dialog.ariaHidden = 'false';
  expect(ask()).toEqual([]);
  dialog.remove();
  expect(ask()).toEqual(['restEasy', 'bug-report']);
  for (const remove of removers) remove();
});
