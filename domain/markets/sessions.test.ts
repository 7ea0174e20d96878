import { describe, expect, test } from 'vitest';
import { resolveHoldingExchange, type TradedHolding } from './exchanges';
import { getEuMarketHolidays, getUkMarketHolidays, getUsMarketHolidays } from './holidays';
import { getHoldingMarketSession, getPortfolioMarketStatus } from './sessions';

const london: TradedHolding = { market: 'UK', exchange: 'LSE' };
const newYork: TradedHolding = { market: 'US' };
const nasdaq: TradedHolding = { market: 'US', instrument: { mic: 'XNAS' } };
const frankfurt: TradedHolding = { market: 'EU', exchange: 'XETRA' };
const paris: TradedHolding = { market: 'EU', exchange: 'EURONEXT PARIS' };
const hours = (count: number) => count * 3_600_000;

describe('the session of a holding at an instant', () => {
  test.each<[string, TradedHolding, string, string, string, number]>([
    ['London opens at eight', london, '2026-01-14T08:00:00Z', 'ukRegular', 'Regular Hours', hours(8.5)],
    ['London in summer time', london, '2026-07-14T07:00:00Z', 'ukRegular', 'Regular Hours', hours(8.5)],
    ['an hour before London opens', london, '2026-01-14T07:00:00Z', 'closed', 'Before Market Open', hours(1)],
    ['London closes at half past four', london, '2026-01-14T16:30:00Z', 'closed', 'Market Closed', hours(15.5)],
    ['London on Christmas Eve closes at half past twelve', london, '2026-12-24T12:30:00Z', 'closed', 'Market Closed', hours(4 * 24 + 19.5)],
    ['London before a weekend Christmas', london, '2023-12-22T13:00:00Z', 'closed', 'Market Closed', hours(3 * 24 + 19 + 24)],
    ['London on a substitute holiday', london, '2026-12-28T10:00:00Z', 'closed', 'Boxing Day', hours(22)],
    ['Frankfurt shuts on New Year’s Eve', frankfurt, '2026-12-31T10:00:00Z', 'closed', 'New Year’s Eve', hours(4 * 24 - 2)],
    ['Frankfurt’s last day of the year is short', frankfurt, '2026-12-30T12:59:00Z', 'euRegular', 'Regular Hours', 60_000],
    ['Paris trades on New Year’s Eve until five past two', paris, '2026-12-31T13:04:00Z', 'euRegular', 'Regular Hours', 60_000],
    ['New York trades on the day before a Saturday’s new year', newYork, '2027-12-31T15:00:00Z', 'usRegular', 'Regular Hours', hours(6)],
    ['New York while only its clocks have changed', newYork, '2026-03-09T13:30:00Z', 'usRegular', 'Regular Hours', hours(6.5)],
    ['New York while only Europe’s clocks have changed', newYork, '2026-10-26T13:29:00Z', 'closed', 'Before Market Open', 60_000],
    ['New York after Thanksgiving closes at one', newYork, '2026-11-27T17:59:00Z', 'usRegular', 'Regular Hours', 60_000],
    ['after-hours trading moves up on a short day', nasdaq, '2026-11-27T18:00:00Z', 'afterHours', 'After-hours', hours(4)],
    ['overnight trading runs over midnight', nasdaq, '2026-01-14T05:00:00Z', 'overnight', 'Overnight', hours(4)],
    ['Monday at three belongs to Sunday evening', nasdaq, '2026-01-12T08:00:00Z', 'overnight', 'Overnight', hours(1)],
    ['no overnight trading on Friday', nasdaq, '2026-01-17T02:00:00Z', 'closed', 'Market Closed', hours(47)],
    ['Thanksgiving before four is still last night', nasdaq, '2026-11-26T08:59:00Z', 'overnight', 'Overnight', 60_000],
    ['Thanksgiving from four on', nasdaq, '2026-11-26T09:00:00Z', 'closed', 'Thanksgiving', hours(24)],
    ['Sunday afternoon with overnight trading', nasdaq, '2026-01-11T20:00:00Z', 'closed', 'Before Market Open', hours(5)],
    ['Sunday afternoon without', newYork, '2026-01-11T20:00:00Z', 'closed', 'Weekend', hours(18.5)],
    ['the night the clocks go back in New York', nasdaq, '2026-11-02T01:00:00Z', 'overnight', 'Overnight', hours(8)],
  ])('%s', (_name, holding, instant, key, label, next) => {
    const session = getHoldingMarketSession(holding, new Date(instant));
    expect([session.key, session.label]).toEqual([key, label]);
    expect(session.isActive ? session.nextTransitionMs : session.nextOpenMs).toBe(next);
  });
});

test('holidays move as each exchange moves them', () => {
  expect(getUsMarketHolidays(2021).has('2021-12-31')).toBe(false);
  expect(getUsMarketHolidays(2023).get('2023-01-02')).toBe('New Year’s Day');
  expect(getUsMarketHolidays(2022).has('2022-01-01')).toBe(false);
  expect(getUkMarketHolidays(2022).get('2022-01-03')).toBe('New Year’s Day');
  expect([...getUkMarketHolidays(2021)].slice(-2)).toEqual([
    ['2021-12-27', 'Christmas Day'],
    ['2021-12-28', 'Boxing Day'],
  ]);
  expect(getUkMarketHolidays(2022).get('2022-12-26')).toBe('Boxing Day');
  expect(getUkMarketHolidays(2026).get('2026-12-28')).toBe('Boxing Day');
  expect(getEuMarketHolidays(2025).get('2025-04-21')).toBe('Easter Monday');
});

test.each<[string, TradedHolding, string, string, boolean]>([
  ['an operator code', { market: 'US', exchange: 'XNAS' }, 'NASDAQ', 'NASDAQ', true],
  ['a venue’s own name', { exchange: 'Cboe BZX' }, 'CBOE_BZX', 'Cboe BZX Exchange', true],
  ['a short alias as the whole text', { exchange: 'bx' }, 'NASDAQ_BX', 'Nasdaq BX', true],
  ['a short alias inside a word', { market: 'UK', exchange: 'ABXC' }, 'LSE', 'ABXC', false],
  ['the market alone', { market: 'us' }, 'NYSE', 'NYSE', false],
  ['an exchange that contradicts the market', { market: 'US', exchange: 'LSE' }, 'LSE', 'LSE', false],
])('the exchange is found by %s', (_name, holding, key, label, extended) => {
  const found = resolveHoldingExchange(holding);
  expect([found.exchangeKey, found.exchangeLabel, found.hasExtendedSessionAccess]).toEqual([key, label, extended]);
});

test('the portfolio speaks with its most regular session, or the one that opens first', () => {
  const afternoon = getPortfolioMarketStatus([nasdaq, london], new Date('2026-01-14T12:00:00Z'));
  expect([afternoon.key, afternoon.isRegularHours, afternoon.sessions.length]).toEqual(['ukRegular', true, 2]);
  const sunday = getPortfolioMarketStatus([london, nasdaq], new Date('2026-01-11T20:00:00Z'));
  expect([sunday.isActive, sunday.label, sunday.nextTransitionMs]).toEqual([false, 'Before Market Open', hours(5)]);
  expect(getPortfolioMarketStatus([])).toMatchObject({ key: 'closed', label: 'Market Closed', isActive: false, sessions: [] });
});

test('a session describes itself with the place, its hours in the user’s own time, and when it reopens', () => {
  const description = (holding: TradedHolding, instant: string) => getHoldingMarketSession(holding, new Date(instant)).description;
  const local = (instant: string) => new Date(instant).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  const weekday = (instant: string) => new Date(instant).toLocaleDateString('en-GB', { weekday: 'short' });
  const [opens, closes] = ['2026-01-14T08:00:00Z', '2026-01-14T16:30:00Z'];
  const hoursOfLondon = `LSE · ${local(opens)}-${local(closes)}`;
  expect(description(london, opens)).toBe(hoursOfLondon);
  expect(description(london, '2026-01-14T07:00:00Z')).toBe(`${hoursOfLondon} · Reopens ${weekday(opens)} ${local(opens)}`);
  const [evening, night] = ['2026-01-14T21:00:00Z', '2026-01-15T01:00:00Z'];
  expect(description(nasdaq, evening)).toBe(`NASDAQ · ${local(evening)}-${local(night)} · After-hours`);
});
