import { addDays, isWeekend, makeDay, twoDigits, weekdayOf, type Day } from '../dates';
import {
  resolveHoldingExchange,
  scheduleOf,
  type ClockTime,
  type HoldingExchange,
  type SessionKey,
  type SessionWindow,
  type TradedHolding,
} from './exchanges';
import { earlyClose, holidayName } from './holidays';
import { getZonedDateParts, zonedTimeToInstant } from './zonedTime';

const SESSION_LABELS: Record<SessionKey, { label: string; isRegularHours: boolean }> = {
  preMarket: { label: 'Pre-market', isRegularHours: false },
  regular: { label: 'Regular Hours', isRegularHours: true },
  afterHours: { label: 'After-hours', isRegularHours: false },
  overnight: { label: 'Overnight', isRegularHours: false },
  ukRegular: { label: 'Regular Hours', isRegularHours: true },
  usRegular: { label: 'Regular Hours', isRegularHours: true },
  euRegular: { label: 'Regular Hours', isRegularHours: true },
};

/** Which active session speaks for the whole portfolio. */
const SESSION_PRIORITY: readonly SessionKey[] = ['regular', 'ukRegular', 'usRegular', 'euRegular', 'preMarket', 'afterHours', 'overnight'];

const FURTHEST_OPENING_DAYS = 10;

interface PlacedWindow extends SessionWindow {
  startDate: Date;
  endDate: Date;
  spansNextDay: boolean;
  hoursLabel: string;
}

export interface MarketSession {
  key: SessionKey | 'closed';
  label: string;
  hoursLabel: string;
  description: string;
  isActive: boolean;
  isRegularHours: boolean;
  /** NaN when nothing opens soon. */
  nextOpenMs: number;
  nextTransitionMs: number;
  exchangeLabel: string;
}

export interface PortfolioMarketStatus {
  key: MarketSession['key'];
  label: string;
  isActive: boolean;
  isRegularHours: boolean;
  nextTransitionMs: number;
  sessions: MarketSession[];
}

/** On the user's own clock, wherever that is by now. */
function displayTime(instant: Date): string {
  return `${twoDigits(instant.getHours())}:${twoDigits(instant.getMinutes())}`;
}

const minutesOf = ({ hour, minute }: ClockTime): number => hour * 60 + minute;

const clockTime = (minutes: number): ClockTime => ({ hour: Math.floor(minutes / 60), minute: minutes % 60 });

/** On a short day regular hours end early and after-hours trading moves up with them. */
function shortened(window: SessionWindow, close: ClockTime | null, regularEnd: ClockTime): SessionWindow {
  if (!close) return window;
  if (SESSION_LABELS[window.key].isRegularHours) return { ...window, end: close };
  if (window.key !== 'afterHours') return window;
  return { ...window, start: close, end: clockTime(minutesOf(window.end) - minutesOf(regularEnd) + minutesOf(close)) };
}

function place(window: SessionWindow, date: Day, timeZone: string): PlacedWindow {
  const spansNextDay = minutesOf(window.end) <= minutesOf(window.start);
  const startDate = zonedTimeToInstant(date, window.start.hour, window.start.minute, timeZone);
  const endDate = zonedTimeToInstant(spansNextDay ? addDays(date, 1) : date, window.end.hour, window.end.minute, timeZone);
  return { ...window, startDate, endDate, spansNextDay, hoursLabel: `${displayTime(startDate)}-${displayTime(endDate)}` };
}

function getExchangeSessionWindows(exchange: HoldingExchange, date: Day): { windows: PlacedWindow[]; closedLabel: string } {
  const schedule = scheduleOf(exchange.exchangeKey);
  const holiday = holidayName(exchange.calendar, date);
  if (holiday) return { windows: [], closedLabel: holiday };

  const weekday = weekdayOf(date);
  const offered = exchange.hasExtendedSessionAccess && schedule.extendedWindows ? schedule.extendedWindows : [schedule.regularWindow];
  const starting = offered.filter((window) => window.startWeekdays?.includes(weekday) ?? !isWeekend(date));
  if (starting.length === 0) return { windows: [], closedLabel: isWeekend(date) ? 'Weekend' : '' };

  const close = earlyClose(exchange.calendar, date);
  const windows = starting.map((window) => place(shortened(window, close, schedule.regularWindow.end), date, schedule.timeZone));
  return { windows, closedLabel: '' };
}

function describeSession(exchange: HoldingExchange, label: string, hours: string, reopens?: Date): string {
  const parts = [exchange.exchangeLabel || exchange.exchangeKey];
  if (hours) parts.push(hours);
  if (reopens) {
    parts.push(`Reopens ${reopens.toLocaleDateString('en-GB', { weekday: 'short' })} ${displayTime(reopens)}`);
  } else if (label && label !== 'Regular Hours') {
    parts.push(label);
  }
  return parts.join(' · ');
}

interface SessionTexts {
  label?: string;
  hoursLabel?: string;
  description?: string;
  isRegularHours?: boolean;
}

/** What the texts leave open follows from the key. */
function buildMarketSession(
  key: MarketSession['key'],
  nextOpenMs: number,
  nextTransitionMs: number,
  { label, hoursLabel = '', description = '', isRegularHours }: SessionTexts = {},
  exchange?: Pick<HoldingExchange, 'exchangeLabel'>,
): MarketSession {
  const known = key === 'closed' ? { label: 'Market Closed', isRegularHours: false } : SESSION_LABELS[key];
  return {
    key,
    label: label || known.label,
    hoursLabel,
    description,
    isActive: key !== 'closed',
    isRegularHours: isRegularHours ?? known.isRegularHours,
    nextOpenMs,
    nextTransitionMs,
    exchangeLabel: exchange?.exchangeLabel ?? '',
  };
}

function activeSession(exchange: HoldingExchange, { key, hoursLabel, endDate }: PlacedWindow, now: Date): MarketSession {
  const description = describeSession(exchange, SESSION_LABELS[key].label, hoursLabel);
  return buildMarketSession(key, 0, endDate.getTime() - now.getTime(), { hoursLabel, description }, exchange);
}

function closedSession(exchange: HoldingExchange, label: string, next: PlacedWindow | undefined, now: Date): MarketSession {
  const hoursLabel = next?.hoursLabel ?? '';
  const description = describeSession(exchange, label, hoursLabel, next?.startDate);
  const nextOpenMs = next ? next.startDate.getTime() - now.getTime() : Number.NaN;
  return buildMarketSession('closed', nextOpenMs, 0, { label, hoursLabel, description }, exchange);
}

function getExchangeMarketSession(exchange: HoldingExchange, now = new Date()): MarketSession {
  const { year, month, day } = getZonedDateParts(now, exchange.exchangeTimeZone);
  const today = makeDay(year, month, day);
  const { windows, closedLabel } = getExchangeSessionWindows(exchange, today);
  const lastNight = getExchangeSessionWindows(exchange, addDays(today, -1)).windows.filter((window) => window.spansNextDay);

  const active = [...lastNight, ...windows].find((window) => window.startDate <= now && window.endDate > now);
  if (active) return activeSession(exchange, active, now);

  const later = windows.find((window) => window.startDate > now);
  if (later) return closedSession(exchange, later.key === 'preMarket' ? 'Before Pre-market' : 'Before Market Open', later, now);

  const label = closedLabel || 'Market Closed';
  for (let ahead = 1; ahead <= FURTHEST_OPENING_DAYS; ahead += 1) {
    const [first] = getExchangeSessionWindows(exchange, addDays(today, ahead)).windows;
    if (first) return closedSession(exchange, label, first, now);
  }
  return closedSession(exchange, label, undefined, now);
}

/** Sessions by exchange, for holdings that are asked about at one instant: most share their exchange with others. */
export type KnownSessions = Map<string, MarketSession>;

export function getHoldingMarketSession(holding: TradedHolding, now = new Date(), known: KnownSessions = new Map()): MarketSession {
  const exchange = resolveHoldingExchange(holding);
  const name = `${exchange.exchangeKey} ${exchange.hasExtendedSessionAccess} ${exchange.exchangeLabel}`;
  const session = known.get(name) ?? getExchangeMarketSession(exchange, now);
  known.set(name, session);
  return session;
}

function pickLeadSession(sessions: readonly MarketSession[]): MarketSession | undefined {
  const active = sessions.filter((session) => session.isActive);
  if (active.length > 0) {
    const rank = (session: MarketSession) => SESSION_PRIORITY.indexOf(session.key as SessionKey);
    return active.reduce((lead, session) => (rank(session) < rank(lead) ? session : lead));
  }
  const opening = sessions.filter((session) => Number.isFinite(session.nextOpenMs));
  return opening.length > 0 ? opening.reduce((lead, session) => (session.nextOpenMs < lead.nextOpenMs ? session : lead)) : sessions[0];
}

export function getPortfolioMarketStatus(holdings: readonly TradedHolding[], now = new Date()): PortfolioMarketStatus {
  const known: KnownSessions = new Map();
  const sessions = holdings.map((holding) => getHoldingMarketSession(holding, now, known));
  const lead = pickLeadSession(sessions);
  const transitions = sessions
    .map((session) => (session.isActive ? session.nextTransitionMs : session.nextOpenMs))
    .filter((ms) => Number.isFinite(ms));
  return {
    key: lead?.key ?? 'closed',
    label: lead?.label ?? 'Market Closed',
    isActive: sessions.some((session) => session.isActive),
    isRegularHours: sessions.some((session) => session.isActive && session.isRegularHours),
    nextTransitionMs: transitions.length > 0 ? Math.min(...transitions) : Number.NaN,
    sessions,
  };
}
