/*
 * Runs the graph panel and the tool bar together in a real browser page, with faked replies to
 * their requests. Cash flow reaches the panel as news over the EventBus, while curves and heat map
 * are requested by their graphs. Before each test the page, caches and stored choices are set up
 * anew; afterwards both containers are destroyed and the chart slots emptied, since the registry
 * and the bus are shared by all tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { applyAppearance } from '#core/appearance/appearance';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { clearResourceCaches } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { CashFlowInsight, CashFlowPayload } from '#domain/ledger/replies';
import '../../../ui/styles/main.css';
// It lies beside the graphs, and has figures of its own that may be unread.
import '../insights/budget/budget.css';
import '../shared-ui/select/customSelect';
import { ToolBar } from '../tool-bar/tool-bar';
import toolBarPage from '../tool-bar/tool-bar.html?raw';
import { TransactionGraphs } from './transaction-graphs';
import './transaction-graphs.css';
import page from './transaction-graphs.html?raw';

const $ = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const year = new Date().getFullYear();

const insight = (label: string, fields: Partial<CashFlowInsight>): CashFlowInsight => ({
  label,
  value: '£10.00',
  hint: '',
  tone: 'neutral',
  action: 'datasets',
  datasets: [],
  month: null,
  year: null,
  ...fields,
});
/**
 * Every month gets the same spending, so a test can pass another amount and know from the first
 * point that the new payload has been drawn.
 */
const payload = (spending = 50): CashFlowPayload => ({
  state: { totalPerMonth_i: Array(12).fill(100), totalPerMonth_s: Array(12).fill(spending), startYear: year - 1, entries: [] },
  queryState: {
    queryActive: false,
    hasIncome: true,
    hasSpending: true,
    hiddenDatasetIndexes: [],
    hiddenLegendIndexes: [],
    disabledLegendIndexes: [],
  },
  insights: [
    insight('Net Position', { datasets: [4] }),
    insight('Coverage', { datasets: [0, 1] }),
    insight('3m Direction', { datasets: [2, 3] }),
    insight('Strongest Month', { action: 'month', month: 3, year: year - 1 }),
    insight('Pressure Point', { action: 'month', month: 5, year: year - 1 }),
  ],
  hasDpaAllocations: true,
});
/**
 * The view names what the figures belong to. A null cash flow under the same name is a failed
 * refresh, under another name a view that was never read.
 */
const tell = (cashFlow: CashFlowPayload | null, view = 'this year') => EventBus.set('Transaction:CashFlow', { view, cashFlow });

/**
 * x is the day and y the month: cell(2, 1, 9) searches for 02/01 of this year.
 */
const cell = (x: number, y: number, v: number) => ({
  x,
  y,
  v,
  bg: 'rgba(1, 2, 3, 0.5)',
  search: `${String(x).padStart(2, '0')}/${String(y).padStart(2, '0')}/${year}`,
  tooltip: '',
});

let curves: object[] = [];
/**
 * Looked up at each request, so a test can change the answer between two reads.
 */
let answerHeatMap: (years: number[]) => Promise<object> | object;
let graphs: TransactionGraphs;
let toolBar: ToolBar;

/**
 * Handlers are attached in onInit before afterInit chooses the first view. Calling this again
 * after onDestroy plays a reload, with the stored choices still there.
 */
async function start(): Promise<void> {
  graphs = new TransactionGraphs($('#graphs'));
  graphs.onInit();
  graphs.afterInit();
}

beforeEach(async () => {
  localStorage.clear();
  // The bus keeps the last news, and afterInit would take it over from the test before.
  delete EventBus.data['Transaction:CashFlow'];
  FinancialState.YEARS = [String(year - 1), String(year)];
  clearResourceCaches();
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = `<div id="bar">${toolBarPage}</div><transaction-graphs-container id="graphs" style="display: block; width: 900px; height: 400px">${page}</transaction-graphs-container>`;
  // Both optional tabs are switched on again, because one test below turns the day graph off in
  // this shared object.
  Object.assign(UserState.INTERFACE, { GAUSSIAN_GRAPH: true, DAY_GRAPH: true });
  answerHeatMap = () => ({ success: true, matrixData: [cell(1, 1, 5), cell(2, 1, 9)], meta: { rowCount: 12 } });
  answerRequests(async (path, request) => {
    if (path.startsWith('/api/charts/gaussian')) return { body: { success: true, datasets: curves, summary: { observationCount: 1 } } };
    if (!path.startsWith('/charts/heatmap')) return { body: { success: false } };
    return { body: await answerHeatMap(JSON.parse(String(request.body)).viewYear) };
  });
  // The tool bar stands before the graphs start, as their first requests already depend on the
  // years chosen in it.
  toolBar = new ToolBar($('#bar'));
  toolBar.afterInit();
  await start();
});
afterEach(() => {
  graphs.onDestroy();
  toolBar.onDestroy();
  removeHost();
  // Emptied slots let the waits below end only on a chart drawn by the running test.
  for (const slot of ['TRANSACTION_CASHFLOW', 'DAILY_SPEND'] as const) {
    ChartRegistry[slot]?.destroy();
    ChartRegistry[slot] = null;
  }
});

const cashFlow = () => ChartRegistry.TRANSACTION_CASHFLOW!;
/**
 * Asks the chart itself what is visible, in the order of its datasets and not of the legend.
 */
const shownLines = () => cashFlow().data.datasets.flatMap(({ label }, index) => (cashFlow().isDatasetVisible(index) ? [label] : []));
/**
 * A chart counts only while its canvas is in the document.
 */
const drawn = async () => vi.waitFor(() => expect(ChartRegistry.TRANSACTION_CASHFLOW?.canvas.isConnected).toBe(true));
const legend = (name: string) => $(`#cashflowLegend [aria-label="${name}"]`);
/**
 * Month and year as the tool bar holds them, such as "3" and the year with a space between.
 */
const scope = () => [$<HTMLInputElement>('#monthSelectSpending').value, $<HTMLInputElement>('#selectYear').value].map(String).join(' ');

test('a card brings out its lines and gives the others back; a line switched off stays off', async () => {
  tell(payload());
  await drawn();
  // Income is switched off before the card is pressed. The card stands for datasets 0 and 1, so it
  // must bring Income back for as long as it is active.
  legend('Income').click();
  $('#cashFlowInsight2').click();
  expect(shownLines()).toEqual(['Spending', 'Income']);
  // While a card holds the lines, a click in the legend must change nothing, neither now nor after
  // the card lets go.
  legend('Spending').click();
  expect(shownLines(), 'the legend only tells').toEqual(['Spending', 'Income']);
  $('#cashFlowInsight2').click();
  // Income is missing here because the user's own choice returns, and Spending is present because
  // the click under the card did not count.
  const chosen = ['Spending', '3m Income Avg', '3m Spending Avg', 'Net Cashflow'];
  expect(shownLines()).toEqual(chosen);

  // The choice must outlast a redraw in other colours, new figures and a restart. The changed
  // border colour and the amounts 60 and 70 show that each redraw has really happened before the
  // lines are compared.
  const { borderColor } = cashFlow().data.datasets[0];
  applyAppearance({ preference: 'light', theme: 'light' });
  await vi.waitFor(() => expect(cashFlow().data.datasets[0].borderColor).not.toBe(borderColor));
  applyAppearance({ preference: 'dark', theme: 'dark' });
  tell(payload(60));
  await vi.waitFor(() => expect(cashFlow().data.datasets[0].data[0]).toBe(60));
  expect(shownLines()).toEqual(chosen);
  graphs.onDestroy();
  await start();
  tell(payload(70));
  await vi.waitFor(() => expect(cashFlow().data.datasets[0].data[0]).toBe(70));
  expect(shownLines()).toEqual(chosen);
});

test('a month’s card leads there, from one to the next, and back to where it all began', async () => {
  const before = scope();
  tell(payload());
  $('#cashFlowInsight4').click();
  expect(scope()).toBe(`3 ${year - 1}`);
  // News arrives again once the scope has changed, and must not make the card's new scope the
  // place to go back to.
  tell(payload());
  await userEvent.keyboard('{Tab}');
  $('#cashFlowInsight5').focus();
  await userEvent.keyboard('{Enter}');
  expect(scope()).toBe(`5 ${year - 1}`);
  expect($('#cashFlowInsight5').ariaPressed).toBe('true');
  // A held key repeats its keydown; if that counted, the pressed card would be released at once
  // and the scope would jump back.
  $('#cashFlowInsight5').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat: true, bubbles: true }));
  expect(scope(), 'a held key').toBe(`5 ${year - 1}`);
  // The second card was reached from the first, yet releasing it leads to the scope from before
  // both.
  $('#cashFlowInsight5').click();
  expect(scope()).toBe(before);
  expect($('#cashFlowInsight5').ariaPressed).toBe('false');
});

test('before the first payment the graphs lead to it', () => {
  const opened = vi.fn();
  const stop = EventBus.subscribe('InputLedger:OpenManual', opened);
  // An entry whose name and category are both "baseline" is an opening balance and does not count
  // as a payment.
  const opening = { ledger: 'Income', date: '01/03/2026', amount: 1000, name: 'baseline', category: 'baseline' } as const;
  const isOffered = (list: typeof FinancialState.TRANSACTION.LIST) => {
    FinancialState.TRANSACTION.LIST = list;
    // With localOnly the panel looks at the list again but schedules no draw.
    EventBus.emit('Financial:SpendingList', { localOnly: true });
    return $('#addFirstPayment').checkVisibility();
  };
  // An empty list offers nothing; an opening balance alone does. The offer goes away below once a
  // real entry joins it.
  expect([isOffered([]), isOffered([opening])]).toEqual([false, true]);
  $('#addFirstPayment').click();
  expect(opened).toHaveBeenCalledWith({ mode: 'spending' });
  expect(isOffered([opening, { ...opening, name: 'Studio', category: 'Salary' }])).toBe(false);
  // The list is shared state, so it is emptied for the tests that follow.
  FinancialState.TRANSACTION.LIST = [];
  stop();
});

test('a graph that can’t be read keeps its picture of the same view, and says so for another', async () => {
  // Nothing was drawn yet, so the failure shows at once, with dashes in the cards and a button to
  // try again.
  tell(null);
  expect($('#cashFlowInsight1Value').textContent).toBe('—');
  expect($('#cashflowGraphPanel > .graphNote').textContent).toContain('couldn’t be read');
  expect($('#cashflowGraphPanel > .graphNote button').checkVisibility()).toBe(true);
  tell(payload());
  await drawn();
  // The same view fails after it was drawn: its picture is still true and stays. Under another
  // name the old figures would be wrong, so the panel turns unread.
  tell(null);
  expect($('#cashflowGraphPanel').classList).not.toContain('isUnread');
  tell(null, 'another year');
  expect($('#cashflowGraphPanel').classList).toContain('isUnread');
  expect($('#cashFlowInsight2').innerText).toBe('Coverage\n\n—');
  const asked = vi.fn();
  const stop = EventBus.subscribe('Financial:SpendingList', asked);
  // The button asks for the ledger again over the bus, because the cash flow comes with that
  // answer.
  $('#cashflowGraphPanel > .graphNote button').click();
  expect(asked).toHaveBeenCalledOnce();
  stop();
  tell(payload(), 'another year');
  expect($('#cashflowGraphPanel').classList).not.toContain('isUnread');
});

test('a year in which nothing has moved yet says so, in place of an axis of nothing', async () => {
  // The graph may be hidden by visibility alone, which checkVisibility heeds only when asked to.
  const isSeen = () => [$('#noCashFlowNote').checkVisibility(), $('#cashFlowDiagram').checkVisibility({ visibilityProperty: true })];
  const noMoney = { ...payload().queryState, hasIncome: false, hasSpending: false };
  await graphs.selectView('cashflow', { animate: false });
  tell({ ...payload(0), queryState: noMoney });
  await expect.poll(isSeen).toEqual([true, false]);
  // The same empty figures under an active search keep the axis: the year may hold money that the
  // search left out.
  tell({ ...payload(0), queryState: { ...noMoney, queryActive: true } });
  await expect.poll(isSeen, { message: 'a search that finds nothing' }).toEqual([false, true]);
});

test('a year without a curve yet says when the first one comes, in place of an axis of nothing', async () => {
  const isSeen = () => [$('#noCurvesNote').checkVisibility(), $('#bellCurveGraph').checkVisibility({ visibilityProperty: true })];
  await graphs.selectView('gaussian', { animate: false });
  await expect.poll(isSeen).toEqual([true, false]);
  curves = [{ month: 1, year, data: [[0, 1]] }];
  // The empty answer may still be cached, and the view is already active. Without the cleared
  // cache and refreshGraph the new curve would not be asked for.
  clearResourceCaches();
  await graphs.selectView('gaussian', { refreshGraph: true, animate: false });
  await expect.poll(isSeen).toEqual([false, true]);
});

test('the money of a tour is never left standing as the user’s own', async () => {
  tell(payload());
  await graphs.selectView('heatmap', { animate: false });
  // Restoring makes the graphs drop their requests and forget what they show. As the reads after
  // it fail, nothing may remain from before.
  EventBus.set('ProductTour:Restoring', true);
  answerHeatMap = () => ({ success: false });
  clearResourceCaches();
  tell(null);
  // The view is already the heat map, so only refreshGraph makes it read again.
  await graphs.selectView('heatmap', { refreshGraph: true });
  EventBus.set('ProductTour:Restoring', false);
  expect($('#cashFlowInsight1Value').textContent).toBe('—');
  expect($('#showDayGraph').classList).toContain('isUnread');
});

test('a tab leads to its graph where that lies below the window', async () => {
  const area = $('#graphs');
  // Pushes the graphs far below the window, so that the click has to scroll.
  area.before(Object.assign(document.createElement('div'), { style: 'height: 3000px' }));
  document.body.style.overflow = 'auto';
  $('#showDayGraphBtn').click();
  await expect.poll(() => area.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight);
  // The setup replaces only what is inside the body, so its style would carry over to the next
  // test.
  document.body.removeAttribute('style');
});

test('the chosen tab is remembered, is reached by keys, and falls back when it is switched off', async () => {
  $('#showCashflowBtn').focus();
  // From the cash flow's tab the left arrow reaches the day graph, which takes the focus and opens
  // in the same step.
  await userEvent.keyboard('{ArrowLeft}');
  expect(document.activeElement?.id).toBe('showDayGraphBtn');
  expect($('#showDayGraph').inert).toBe(false);
  graphs.onDestroy();
  await start();
  expect(EventBus.get('TransactionGraphs:ActiveView')).toBe('heatmap');
  UserState.INTERFACE.DAY_GRAPH = false;
  EventBus.emit('Interface:Changed');
  expect($('#cashflowGraphPanel').inert, 'switched off elsewhere').toBe(false);
  // The fallback has just stored the cash flow as the chosen tab. The heat map is put back by hand
  // to start with a stored tab that is switched off.
  localStorage.setItem('transaction.graph.tab', 'heatmap');
  graphs.onDestroy();
  await start();
  expect(EventBus.get('TransactionGraphs:ActiveView')).toBe('cashflow');
  await userEvent.keyboard('{End}');
  expect(EventBus.get('TransactionGraphs:ActiveView')).toBe('cashflow');
});

test('a late answer never draws over a newer view', async () => {
  let answerLate = (_reply: object) => {};
  const reply = (amount: number) => ({ success: true, matrixData: [cell(1, 1, amount)], meta: { rowCount: 12 } });
  // The request for this year hangs until answerLate is called; one for another year is answered
  // at once with 2.
  answerHeatMap = ([asked]) => (asked === year ? new Promise((resolve) => (answerLate = resolve)) : reply(2));
  const first = graphs.selectView('heatmap');
  $<HTMLElement & { setValue(value: unknown): void }>('#selectYear').setValue([1]);
  await graphs.selectView('heatmap', { refreshGraph: true });
  // The older answer comes only after the newer view is drawn, and its 1 must not replace the 2.
  answerLate(reply(1));
  await first;
  const [{ data }] = ChartRegistry.DAILY_SPEND!.data.datasets;
  expect(data).toMatchObject([{ v: 2 }]);
});

test('a day leads to its rows alone, and others join it', async () => {
  await graphs.selectView('heatmap', { animate: false });
  await vi.waitFor(() => expect(ChartRegistry.DAILY_SPEND).not.toBeNull());
  const canvas = $('#dayTotalGraph');
  canvas.focus();
  // The first arrow lands on the first cell, and Enter replaces the search with that day.
  await userEvent.keyboard('{ArrowRight}{Enter}');
  const search = () => $<HTMLInputElement>('#searchSpending').value;
  expect(search()).toBe(`01/01/${year}`);
  expect(scope()).toBe(`0 ${year}`);
  // With Control the day is added to the search, joined by a bar.
  await userEvent.keyboard('{ArrowRight}{Control>}{Enter}{/Control}');
  expect(search()).toBe(`01/01/${year} | 02/01/${year}`);
  // A chosen day is removed by the same keys, so a repeat that counted would take the second day
  // out again.
  canvas.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true, repeat: true }));
  expect(search(), 'a held key').toBe(`01/01/${year} | 02/01/${year}`);
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect(search()).toBe(`01/01/${year}`);
});
