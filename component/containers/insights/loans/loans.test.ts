import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { emptyLoans } from '#core/state/emptyLoans';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LoanRecord, LoanScheduleEntry } from '#domain/loans';
import '../../../../ui/styles/main.css';
import { Insights } from '../insights';
import { Loans } from './loans';

const car: LoanRecord = {
  id: 1,
  name: 'car <b>',
  amount: 12_000,
  duration: 24,
  startDate: '10/01/2026',
  periods: [{ rate: 0.05, length: 12 }, { rate: 0.0625 }],
  phases: [],
  overpaymentMode: 'REDUCE_TERM',
  status: 'active',
  isArchived: false,
  completedDate: null,
  currentOutstandingBalance: 9000,
  repaymentCount: 1,
  repaidAmount: 531.85,
};
const kitchen: LoanRecord = { ...car, id: 2, name: 'Kitchen', status: 'archived', isArchived: true, completedDate: '01/02/2026' };
const month = (date: string, remainingBalance: number, totalPayment: number): LoanScheduleEntry => ({
  date,
  remainingBalance,
  totalPayment,
  totalPrincipal: totalPayment,
  totalInterest: 0,
  totalCapitalisedInterest: 0,
  isNegAmort: false,
});

/** What the server holds, and how it answers. */
let loans: LoanRecord[] = [car];
let answer: (path: string) => object | Promise<object> = () => ({ success: true });
let isOffline = false;
let version = 1;
const sent: { path: string; body: Record<string, unknown> }[] = [];
const warnings: string[] = [];

const byId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const metrics = () => byId('loanMetricsList').textContent;
const changes = () => sent.filter(({ path }) => path !== '/loans/engine');

function engineReply(id: unknown): object {
  const loan = loans.find((each) => each.id === id);
  if (id && !loan) return { success: false, message: 'Gone.' };
  const schedule = [month('2026-01', 200, 0), month('2026-02', 90, 110), month('2026-03', 0, 90)];
  const baselineSchedule = [month('2026-01', 200, 0), month('2026-02', 100, 100), month('2026-03', 0, 100)];
  return {
    success: true,
    loans,
    repayments: [],
    computed: { ...emptyLoans.computed, ...(loans.length > 0 && { schedule, baselineSchedule, monthsFromStart: 1 }) },
    LE_ratio: emptyLoans.metrics.LE_RATIO,
    remainingMonths: 1,
    projectedInterest: 0,
    summary: { ...emptyLoans.metrics.SUMMARY, status: loan?.status ?? 'active', currentOutstandingBalance: loan ? loan.id * 10 : 90 },
  };
}

/** As news from the server arrive. */
async function follow(): Promise<void> {
  localStorage.clear();
  await EventBus.emitAsync('Loans:Change', { source: 'realtime' });
}

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  await page.viewport(1440, 900);
  answerRequests(async (path, { body }) => {
    const content = JSON.parse(String(body ?? '{}'));
    sent.push({ path, body: content });
    if (isOffline) throw new Error('offline');
    if (path === '/loans/engine') return { body: engineReply(content.loanId) };
    return { body: { resourceVersions: { loans: ++version }, ...(await answer(path)) } };
  });
  EventBus.subscribe('Notification:Show', ({ title = '', message = '' }) => warnings.push(`${title}: ${message}`));
  UserState.INTERFACE.LOANS = true;
  document.body.insertAdjacentHTML('beforeend', '<div id="fiscalExpandedPortal" style="height: 700px"></div>');
  isOffline = true;
  expect(await loadContainers([{ container: Insights, children: [{ container: Loans }] }])).toBe(true);
  // Loans that couldn't be read are not called missing, and can be asked for again.
  await vi.waitFor(() => expect(byId('loansRetry').checkVisibility()).toBe(true));
  expect(byId('loanEmptyState').checkVisibility()).toBe(false);
  isOffline = false;
  byId('loansRetry').click();
});

beforeEach(async () => {
  await expect.poll(() => document.getElementById('loanMetricsList')?.childElementCount).toBeGreaterThan(0);
  answer = () => ({ success: true });
  loans = [car, kitchen];
  EventBus.emit('Loans:CollapseRequested', { animate: false });
  await follow();
  sent.length = 0;
  warnings.length = 0;
});

afterAll(removeHost);

function openSection(action: string): void {
  EventBus.emit('Shortcut:ExpandLoans', { animate: false });
  EventBus.emit('Loans:ToolbarAction', { action, portfolioView: 'active' });
}

async function fillNewLoan(): Promise<void> {
  openSection('loans');
  for (const [id, text] of Object.entries({ newLoanName: 'Solar', newLoanPrinciple: '7.200,50', newLoanTerm: '60' }))
    await userEvent.fill(byId(id), text);
}

test('without loans there is one way on, and with them the chosen one stays until it is gone', async () => {
  loans = [];
  await follow();
  expect(byId('loanEmptyState').checkVisibility()).toBe(true);
  await userEvent.click(byId('addLoanFromEmptyState'));
  expect([byId('loanWorkspaceTitle').textContent, document.activeElement]).toEqual(['New Loans', byId('newLoanName')]);

  loans = [car, kitchen];
  await follow();
  const select = byId<HTMLElementTagNameMap['custom-select']>('selectLoanPreview');
  select.value = '2';
  select.dispatchEvent(new Event('change'));
  await expect.poll(metrics).toContain('20.00');
  EventBus.emit('Loans:ToolbarAction', { action: 'portfolio' });
  expect(byId('loanListContent').textContent).toContain('Finished · 01/02/2026');

  loans = [car, { ...car, id: 3 }];
  await follow();
  expect(select.value).toBe('portfolio');
  expect(metrics()).toContain('90.00');
});

test('a loan that cannot be read leaves the figures and the name of the one before', async () => {
  const select = byId<HTMLElementTagNameMap['custom-select']>('selectLoanPreview');
  isOffline = true;
  localStorage.clear();
  select.value = '2';
  select.dispatchEvent(new Event('change'));
  await expect.poll(() => warnings).toEqual([expect.stringContaining('Loan Not Shown')]);
  expect([select.value, byId('loansUnread').hidden]).toEqual(['portfolio', false]);
  isOffline = false;
  byId('loansUnread').click();
  await expect.poll(() => byId('loansUnread').hidden).toBe(true);
});

test('a loan is sent as it was typed, once, with its stages', async () => {
  await fillNewLoan();
  const type = byId<HTMLElementTagNameMap['custom-select']>('interestType');
  type.value = 'adjustable';
  type.dispatchEvent(new Event('change', { bubbles: true }));
  const stage = async (place: number, rate: string, months: string) => {
    await userEvent.fill(document.querySelector(`[data-interest="interest_${place}"]`)!, rate);
    await userEvent.fill(document.querySelector(`[data-period="month_${place}"]`)!, months);
  };
  await stage(1, '4,9', '60');
  await userEvent.click(byId('addInterestPeriod'));
  await stage(2, '6', '');
  await userEvent.click(byId('addAdjustableLoan'));
  expect(warnings.splice(0)).toEqual([expect.stringContaining('Adjustable Interest Schedule')]);
  expect(changes()).toEqual([]);

  await stage(1, '4,9', '12');
  answer = () => ({ success: true, loan: { id: 1 } });
  await userEvent.dblClick(byId('addAdjustableLoan'));
  expect(warnings).toEqual([]);
  await expect.poll(() => byId<HTMLInputElement>('newLoanName').value).toBe('');
  expect(changes()).toEqual([
    {
      path: '/insert/loan/new',
      body: expect.objectContaining({
        name: 'Solar',
        amount: 7200.5,
        duration: 60,
        deposit: 0,
        periods: [{ rate: 0.049, length: 12 }, { rate: 0.06 }],
      }),
    },
  ]);
  type.value = 'fixed';
  type.dispatchEvent(new Event('change', { bubbles: true }));
});

test('what is typed on while a loan or a refinance is saved stays', async () => {
  let reply = () => {};
  answer = () => new Promise((resolve) => (reply = () => resolve({ success: true, loan: { id: 1 } })));
  const send = async (button: string, field: string, next: string) => {
    sent.length = 0;
    byId(button).click();
    await expect.poll(() => changes().length).toBe(1);
    await userEvent.fill(byId(field), next);
    reply();
    await expect.poll(() => byId(button).ariaBusy).toBeNull();
    return byId<HTMLInputElement>(field).value;
  };
  await fillNewLoan();
  expect(await send('addNewLoan', 'newLoanName', 'Roof')).toBe('Roof');
  expect(await send('addNewLoan', 'newLoanName', 'Roof')).toBe('');
  openSection('refinance');
  byId<HTMLElementTagNameMap['custom-select']>('refinanceLoanOption').value = '1';
  await userEvent.fill(byId('refinanceInterest'), '3');
  expect(await send('refinanceLoan', 'refinanceInterest', '4,25')).toBe('4,25');
  await userEvent.fill(byId('refinanceInterest'), '');
});

test('a half-typed loan and a refinance are there again after the workspace has started anew', async () => {
  const read = () =>
    [...document.querySelectorAll<HTMLInputElement>('.loanForm :is(input, custom-select, custom-date)')].map(({ value }) => value);
  await fillNewLoan();
  byId<HTMLElementTagNameMap['custom-select']>('interestType').selectValue('adjustable');
  byId('addInterestPeriod').click();
  const periods = document.querySelectorAll<HTMLInputElement>('#interestPeriod input');
  for (const [index, text] of ['4,5', '12', '5'].entries()) await userEvent.fill(periods[index], text);
  byId<HTMLElementTagNameMap['custom-select']>('refinanceLoanOption').value = '1';
  openSection('refinance');
  await userEvent.fill(byId('refinanceInterest'), '3,25');
  byId('refinanceInterest').blur();
  const begun = read();
  expect(begun).toEqual(expect.arrayContaining(['Solar', '7,200.50', 'adjustable', '4.5', '12', '3.25']));
  await startAnew(() => {
    openSection('loans');
    byId('newLoanName').closest('form')!.reset();
    byId('refinanceInterest').closest('form')!.reset();
    document.querySelector<HTMLElement>('.removeInterestPeriod')!.click();
    expect(read()).not.toEqual(begun);
  });
  expect(read()).toEqual(begun);
  byId<HTMLElementTagNameMap['custom-select']>('interestType').selectValue('fixed');
  for (const id of ['newLoanName', 'newLoanPrinciple', 'newLoanTerm', 'refinanceInterest']) byId<HTMLInputElement>(id).value = '';
});

test('a loan that was made without an answer leaves the form once it shows up', async () => {
  await fillNewLoan();
  answer = () => Promise.reject(new Error('offline'));
  await userEvent.click(byId('addNewLoan'));
  await expect.poll(() => warnings.splice(0)).toEqual([expect.stringContaining('Loan Not Confirmed')]);
  await follow();
  expect(byId<HTMLInputElement>('newLoanName').value).toBe('Solar');
  loans = [...loans, { ...car, id: 9, name: 'Solar', amount: 7200.5 }];
  await follow();
  expect(byId<HTMLInputElement>('newLoanName').value).toBe('');
});

test('the date of a form that nobody has touched is today’s on the next day too', async () => {
  const dates = ['newLoanStartDate', 'refinanceDate'].map((id) => byId<HTMLElementTagNameMap['custom-date']>(id));
  dates[1].value = '05/06/2031';
  vi.setSystemTime(new Date(2031, 0, 2));
  await follow();
  vi.useRealTimers();
  expect(dates.map(({ value }) => value)).toEqual(['02/01/2031', '05/06/2031']);
  await follow();
});

test('a refused refinance has its own words, and a lost answer never those', async () => {
  openSection('refinance');
  await userEvent.fill(byId('refinanceInterest'), '-2');
  await userEvent.click(byId('refinanceLoan'));
  expect(warnings.splice(0)).toEqual(['Refinance Rate Invalid: Refinance interest must be 0 or higher.']);
  await userEvent.fill(byId('refinanceInterest'), '2');
  answer = () => ({ success: false, message: 'Inner words' });
  await userEvent.click(byId('refinanceLoan'));
  await expect.poll(() => warnings.splice(0)).toEqual([expect.stringContaining('The remortgage must start after the loan begins')]);
  answer = () => Promise.reject(new Error('offline'));
  await userEvent.click(byId('refinanceLoan'));
  await expect.poll(() => warnings.splice(0)).toEqual([expect.stringContaining('No answer came')]);
  expect(byId<HTMLInputElement>('refinanceInterest').value).toBe('2');
});

test('a refinance says which agreement it replaces, also when another device was quicker', async () => {
  openSection('refinance');
  await userEvent.fill(byId('refinanceInterest'), '3');
  loans = [{ ...car, phases: [{ id: 7, duration: 20, startDate: '10/05/2026', periods: [{ rate: 0.04 }] }] }, kitchen];
  await follow();
  answer = () => ({ success: false, code: 'LOAN_TERMS_CHANGED', message: 'Look again.' });
  await userEvent.click(byId('refinanceLoan'));
  await expect.poll(() => warnings.splice(0)).toEqual(['Loan Not Refinanced: Look again.']);
  answer = () => ({ success: true });
  await userEvent.click(byId('refinanceLoan'));
  await expect.poll(() => changes().map(({ body }) => body.seenPhaseId)).toEqual([null, 7]);
});

test('a held Enter opens the question and does not answer it', async () => {
  openSection('portfolio');
  document.querySelector<HTMLElement>('.loanMenuToggle')!.focus();
  await userEvent.keyboard('{Enter}{End}{Enter>5/}');
  const dialog = byId('loanDeleteDialog');
  await expect.poll(() => document.activeElement?.id).toBe('confirmLoanDeletion');
  await userEvent.keyboard('{Enter>}');
  expect(dialog.textContent).toContain('removes 1 payment. £531.85 from those payments will return to your main pot.');
  expect(dialog.querySelector('h2 b')).toBeNull();
  await expect.poll(changes).toEqual([{ path: '/delete/loan', body: { loanId: 1, repaidAmount: 531.85 } }]);
  await userEvent.keyboard('{/Enter}');
});

test('the keyboard stays with a loan whose rate was removed, and goes on in the form that edits it', async () => {
  openSection('portfolio');
  document.querySelector<HTMLElement>('.viewLoanRateStructure')!.click();
  answer = () => {
    loans = [{ ...car, periods: [{ rate: 0.05 }] }, kitchen];
    return { success: true };
  };
  document.querySelector<HTMLElement>('.deleteLoanPeriod')!.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement?.textContent).toBe('Remove Rate');
  expect([byId('loanDeleteDialogTitle').textContent, changes()]).toEqual(['Remove 5% from Car <b>?', []]);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Open Car <b> menu');
  await userEvent.keyboard('{Enter}{End}{ArrowUp}{Enter}');
  await expect.poll(() => document.activeElement?.id).toBe('refinanceInterest');
});

test('the product tour finds the section again that it left', () => {
  openSection('portfolio');
  const snapshot: { loans?: { option: 'portfolio'; portfolioView: 'active'; selected: null } } = {};
  EventBus.emit('Loans:ProductTourCapture', snapshot);
  EventBus.emit('Loans:ToolbarAction', { action: 'analytics' });
  EventBus.emit('Loans:ProductTourRestore', snapshot.loans);
  expect(byId('loanWorkspaceTitle').textContent).toBe('Your Loans');
});

test('no graph outlasts its loans, as after a product tour that ended beside the budgets', async () => {
  const drawn = () => ChartRegistry.LOAN?.data.datasets.flatMap(({ data }) => data).length;
  await expect.poll(drawn).toBeGreaterThan(0);
  const panel = byId('loansPreviewHost');
  panel.style.display = 'none';
  loans = [];
  await follow();
  panel.style.display = 'block';
  EventBus.emit('Loans:Selected', { fromPanelIds: [], panelId: panel.id, triggerId: 'showLoansContainer' });
  await expect.poll(drawn).toBe(0);
});

test.each([
  ['typed', '3'],
  ['about to be typed', ''],
])('a rate that is %s for a loan that is gone is not saved for the only one left', async (_when, rate) => {
  const select = byId<HTMLElementTagNameMap['custom-select']>('refinanceLoanOption');
  loans = [car, { ...car, id: 3 }];
  await follow();
  openSection('refinance');
  select.value = '3';
  await userEvent.fill(byId('refinanceInterest'), rate);
  loans = [car];
  await follow();
  expect(select.value).toBe('');
});
