import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { MonthlyReport as Report, ReportTone } from '#domain/monthlyReport';
import { MonthlyReport } from './monthly-report';
import page from './monthly-report.html?raw';
import { monthlyScoreOf, scoreRowsOf } from './scores';

const months = [3, 2].map((month) => ({ year: 2026, month, label: ['February', 'March'][month - 2], generatedAt: null, seenAt: null }));
const figure = { format: 'currency', tone: 'neutral' } as const;

function reportOf(month: number, change = {}): object {
  const { label } = months.find((each) => each.month === month)!;
  const sections = [
    {
      ...{ id: 'cashflow', eyebrow: 'Cash flow', title: `In ${label}`, body: '£5 was left', tone: 'good', points: [] },
      metrics: [{ ...figure, label: 'Money in minus spending', value: -5, context: '£9.00 across <b>all</b>' }],
    },
  ];
  return {
    period: { year: 2026, month, label, seenAt: null },
    summary: { headline: 'Even', opening: '', scoreRows: [] },
    sections,
    ...change,
  };
}

let container: MonthlyReport;
let asked: string[];
let answer: (path: string) => object | Promise<object>;

const text = (selector: string) => [...document.querySelectorAll(selector)].map((each) => each.textContent!.replace(/\s+/g, ' ').trim());
const isOpen = () => document.getElementById('monthlyReportContainer')!.ariaHidden === 'false';
const press = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

beforeEach(() => {
  localStorage.clear();
  UserState.REGION = 'United Kingdom';
  UserState.HAS_SEEN_INTRO = false;
  asked = [];
  answer = (path) => ({ report: reportOf(Number(new URL(path, 'https://x').searchParams.get('month'))) });
  answerRequests(async (path) => {
    asked.push(path.replace('/api/financial/monthly-report', ''));
    if (path.endsWith('/months')) return { body: { success: true, reports: months } };
    if (path.endsWith('/seen')) return { body: { success: true, seenAt: '2026-04-01' } };
    return { body: { success: true, ...(await answer(path)) } };
  });
  document.body.innerHTML = `${page}<input id="typing">`;
  container = new MonthlyReport(document.body);
  container.onInit();
});

afterEach(() => {
  container.onDestroy();
  removeHost();
});

test('opens the newest month, turns to older ones, and counts as seen once closed', async () => {
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(text('.monthlyReportStep summary')).toEqual(['1Cash flow In March']));
  expect(text('#monthlyReportTitle, #monthlyReportEyebrow')).toEqual(['Monthly Report · March 2026', 'What happened in March']);
  expect(text('.monthlyReportDashboard .monthlyReportStat')).toEqual(['Month result -£5.00 £9.00 Across <b>all</b>']);
  press('ArrowLeft');
  press('ArrowRight');
  press('ArrowRight');
  await vi.waitFor(() => expect(text('.monthlyReportStep summary')).toEqual(['1Cash flow In February']));
  EventBus.emit('MonthlyReport:OpenLatest');
  expect(isOpen()).toBe(false);
  await vi.waitFor(() => expect(asked.filter((path) => path.endsWith('/seen'))).toHaveLength(1));
  expect(localStorage.getItem('monthlyReport.seen.2026-02')).toBe('true');
});

test('an answer that comes after the dialog was closed is neither shown nor seen', async () => {
  let send = (_report: object) => {};
  answer = () => new Promise((resolve) => (send = resolve));
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(asked.at(-1)).toContain('month=3'));
  container.close();
  send({ report: reportOf(3) });
  answer = () => ({ success: false });
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(text('#monthlyReportBody')).toEqual(['Unable to load this monthly report.']));
  expect(asked.some((path) => path.endsWith('/seen'))).toBe(false);
});

test('news of the month change what is read without moving it, and mend what could not be read', async () => {
  answer = () => ({ success: false });
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(text('#monthlyReportBody')).toEqual(['Unable to load this monthly report.']));
  answer = () => ({ report: reportOf(3) });
  const news = () => EventBus.emit('Realtime:ResourcesChanged', { resources: ['transactions'] } as never);
  news();
  await vi.waitFor(() => expect(text('.monthlyReportStep summary')).toEqual(['1Cash flow In March']));
  const step = document.querySelector<HTMLDetailsElement>('.monthlyReportStep')!;
  step.open = false;
  const changed = reportOf(3) as Report;
  changed.sections[0].title = 'In the end';
  answer = () => ({ report: changed });
  news();
  await vi.waitFor(() => expect(text('.monthlyReportStep summary')).toEqual(['1Cash flow In the end']));
  expect(document.querySelector<HTMLDetailsElement>('.monthlyReportStep')!.open).toBe(false);
});

test('says that the reports could not be read, not that there are none', async () => {
  const said: unknown[] = [];
  const unsubscribe = EventBus.subscribe('Notification:Show', ({ title }) => said.push(title));
  await container.loadMonths();
  removeHost();
  answerRequests(async () => ({ body: { success: false } }));
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(said).toEqual(['Reports Unavailable']));
  unsubscribe();
});

test('opens by itself once nobody is busy', async () => {
  container.onDestroy();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    UserState.HAS_SEEN_INTRO = true;
    container = new MonthlyReport(document.body);
    container.onInit();
    document.getElementById('typing')!.focus();
    await vi.advanceTimersByTimeAsync(5000);
    expect(isOpen()).toBe(false);
    // A form counts for as long as it stands open.
    (document.activeElement as HTMLElement).blur();
    await vi.advanceTimersByTimeAsync(5000);
    expect(isOpen()).toBe(false);
    document.getElementById('typing')!.remove();
    await vi.advanceTimersByTimeAsync(2400);
    vi.useRealTimers();
    await vi.waitFor(() => expect(isOpen()).toBe(true));
    await vi.waitFor(() => expect(asked.at(-1)).toBe('/seen'));
  } finally {
    vi.useRealTimers();
  }
});

test('a month that can’t be scored has no figure that looks like one', async () => {
  answer = () => ({ report: reportOf(3, { summary: { headline: 'Even', opening: '', score: null, scoreRows: [] } }) });
  EventBus.emit('MonthlyReport:OpenLatest');
  await vi.waitFor(() => expect(text('.monthlyReportScore, .monthlyReportScore + p')).toEqual(['—', 'Not enough data to score yet']));
});

test('a report without scores of its own is scored by the tones of its sections', () => {
  const sections = (['good', 'watch', 'bad'] as ReportTone[]).map((tone) => ({ eyebrow: tone, tone }));
  const report = reportOf(3, { sections }) as Report;
  expect(scoreRowsOf(report).map(({ value }) => value)).toEqual([92, 52, 28]);
  expect(monthlyScoreOf(report)).toEqual({ value: 57, tone: 'watch', label: 'Mixed month with specific pressure points.' });
  const scored = reportOf(3, { summary: { score: { value: 79.6 }, scoreRows: [] } }) as Report;
  expect(monthlyScoreOf(scored)).toMatchObject({ value: 80, tone: 'good' });
});
