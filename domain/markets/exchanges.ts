import type { HolidayCalendar } from './holidays';

export type SessionKey = 'preMarket' | 'regular' | 'afterHours' | 'overnight' | 'ukRegular' | 'usRegular' | 'euRegular';

export interface ClockTime {
  hour: number;
  minute: number;
}

export interface SessionWindow {
  key: SessionKey;
  start: ClockTime;
  end: ClockTime;
  /** The window only starts on these weekdays; 0 is Sunday. */
  startWeekdays?: readonly number[];
}

interface ExchangeSchedule {
  exchange: string;
  market: HolidayCalendar;
  timeZone: string;
  regularWindow: SessionWindow;
  extendedWindows?: readonly SessionWindow[];
}

const at = (hour: number, minute = 0): ClockTime => ({ hour, minute });

const US_REGULAR: SessionWindow = { key: 'usRegular', start: at(9, 30), end: at(16) };
const US_EXTENDED: readonly SessionWindow[] = [
  { key: 'preMarket', start: at(4), end: at(9, 30) },
  { key: 'regular', start: at(9, 30), end: at(16) },
  { key: 'afterHours', start: at(16), end: at(20) },
  { key: 'overnight', start: at(20), end: at(4), startWeekdays: [0, 1, 2, 3, 4] },
];

const newYork = (exchange: string): ExchangeSchedule => ({
  exchange,
  market: 'US',
  timeZone: 'America/New_York',
  regularWindow: US_REGULAR,
  extendedWindows: US_EXTENDED,
});

const EXCHANGE_SCHEDULES: Record<string, ExchangeSchedule> = {
  LSE: { exchange: 'LSE', market: 'UK', timeZone: 'Europe/London', regularWindow: { key: 'ukRegular', start: at(8), end: at(16, 30) } },
  NYSE: newYork('NYSE'),
  NASDAQ: newYork('NASDAQ'),
  EU: { exchange: 'EU', market: 'EU', timeZone: 'Europe/Berlin', regularWindow: { key: 'euRegular', start: at(9), end: at(17, 30) } },
};

interface Venue {
  key: string;
  label: string;
  aliases: readonly string[];
}

const venue = (key: string, label: string, ...aliases: string[]): Venue => ({ key, label, aliases });

const EXCHANGE_ALIASES: readonly Venue[] = [
  venue('CBOE_BYX', 'Cboe BYX Exchange', 'CBOE BYX EXCHANGE', 'CBOE BYX', 'BYX EXCHANGE', 'BYX', 'BATY'),
  venue('CBOE_BZX', 'Cboe BZX Exchange', 'CBOE BZX EXCHANGE', 'CBOE BZX', 'BZX EXCHANGE', 'BZX', 'BATS'),
  venue('CBOE_EDGA', 'Cboe EDGA Exchange', 'CBOE EDGA EXCHANGE', 'CBOE EDGA', 'EDGA EXCHANGE', 'EDGA'),
  venue('CBOE_EDGX', 'Cboe EDGX Exchange', 'CBOE EDGX EXCHANGE', 'CBOE EDGX', 'EDGX EXCHANGE', 'EDGX'),
  venue('CBOE', 'Cboe Exchange', 'CBOE EXCHANGE', 'CBOE', 'XCBO'),
  venue('IEX', 'Investors Exchange', 'INVESTORS EXCHANGE', 'INVESTORS EXCHANGE LLC', 'IEX EXCHANGE', 'IEXG'),
  venue('LTSE', 'Long-Term Stock Exchange', 'LONG TERM STOCK EXCHANGE', 'LTSE EXCHANGE', 'LTSE'),
  venue('MEMX', 'Members Exchange', 'MEMBERS EXCHANGE', 'MEMX EXCHANGE', 'MEMX'),
  venue('MIAX_PEARL', 'MIAX Pearl', 'MIAX PEARL EXCHANGE', 'MIAX PEARL', 'MIAX', 'EPRL'),
  venue('NASDAQ_BX', 'Nasdaq BX', 'NASDAQ BX EXCHANGE', 'NASDAQ BX', 'NASDAQ OMX BX', 'BX', 'XBOS'),
  venue('NASDAQ_PHLX', 'Nasdaq PHLX', 'NASDAQ PHLX EXCHANGE', 'NASDAQ PHLX', 'PHLX', 'XPHL'),
  venue('NASDAQ_ISE', 'Nasdaq ISE', 'NASDAQ ISE EXCHANGE', 'NASDAQ ISE', 'ISE', 'XISX'),
  venue(
    'NASDAQ',
    'NASDAQ',
    'NASDAQ STOCK MARKET',
    'NASDAQ GLOBAL SELECT MARKET',
    'NASDAQ GLOBAL SELECT',
    'NASDAQ GLOBAL MARKET',
    'NASDAQ GLOBAL',
    'NASDAQ CAPITAL MARKET',
    'NASDAQ CAPITAL',
    'NASDAQ NMS',
    'NASDAQGS',
    'NASDAQGM',
    'NASDAQCM',
    'NASDAQ',
    'XNAS',
    'NMS',
    'NGM',
    'NCM',
  ),
  venue('NYSE_ARCA', 'NYSE Arca', 'NYSE ARCA', 'ARCA', 'ARCX'),
  venue('NYSE_AMERICAN', 'NYSE American', 'NYSE AMERICAN', 'NYSE MKT', 'AMEX', 'XASE'),
  venue('NYSE_NATIONAL', 'NYSE National', 'NYSE NATIONAL', 'XCIS'),
  venue('NYSE_CHICAGO', 'NYSE Chicago', 'NYSE CHICAGO', 'XCHI'),
  venue('NYSE', 'NYSE', 'NEW YORK STOCK EXCHANGE', 'NYSE', 'XNYS'),
  venue('BLUE_OCEAN', 'Blue Ocean', 'BLUE OCEAN', 'BLUE OCEAN ATS', 'BOATS', 'BOAT'),
];

/** Shorter aliases stand inside too many other words to be looked for there. */
const SHORTEST_CONTAINED_ALIAS = 4;

const normalise = (text: string): string =>
  text
    .trim()
    .toUpperCase()
    .replaceAll('&', ' AND ')
    .replace(/[^A-Z0-9]+/g, ' ')
    .trim();

const compact = (text: string): string => text.replaceAll(' ', '');

const FLAT_ALIASES = EXCHANGE_ALIASES.flatMap((row) =>
  row.aliases.map((alias) => ({ alias: normalise(alias), compact: compact(normalise(alias)), venue: row })),
).sort((a, b) => b.alias.length - a.alias.length);

function findExchangeAlias(text: string): Venue | undefined {
  const wanted = normalise(text);
  if (!wanted) return undefined;
  const wantedCompact = compact(wanted);
  const match =
    FLAT_ALIASES.find((entry) => entry.alias === wanted || entry.compact === wantedCompact) ??
    FLAT_ALIASES.find(
      (entry) => entry.alias.length >= SHORTEST_CONTAINED_ALIAS && (wanted.includes(entry.alias) || wantedCompact.includes(entry.compact)),
    );
  return match?.venue;
}

interface ExchangeNames {
  exchangeLabel?: string | null;
  exchange?: string | null;
}

/** What a holding tells of the place it trades on. */
export interface TradedHolding extends ExchangeNames {
  market?: string | null;
  instrument?: (ExchangeNames & { exchangeName?: string | null; exchangeCode?: string | null; mic?: string | null }) | null;
}

export interface HoldingExchange {
  market: HolidayCalendar;
  /** Exchanges of one market share their hours, not all their holidays. */
  calendar: HolidayCalendar;
  exchangeKey: string;
  exchangeLabel: string;
  exchangeTimeZone: string;
  hasExtendedSessionAccess: boolean;
}

export function scheduleOf(exchangeKey: string): ExchangeSchedule {
  if (Object.hasOwn(EXCHANGE_SCHEDULES, exchangeKey)) return EXCHANGE_SCHEDULES[exchangeKey];
  return EXCHANGE_ALIASES.some((row) => row.key === exchangeKey) ? EXCHANGE_SCHEDULES.NYSE : EXCHANGE_SCHEDULES.LSE;
}

function exchangeTextOf({ exchangeLabel, exchange, instrument }: TradedHolding): string {
  const { exchangeLabel: label, exchange: name, exchangeName, exchangeCode, mic } = instrument ?? {};
  return (exchangeLabel || exchange || label || name || exchangeName || exchangeCode || mic || '').trim().toUpperCase();
}

function resolveExchangeKey(text: string, market: string): string {
  const names = (...words: string[]) => words.some((word) => text.includes(word));
  if (names('NASDAQ', 'XNAS')) return 'NASDAQ';
  if (names('NYSE', 'XNYS', 'NEW YORK STOCK EXCHANGE')) return 'NYSE';
  if (names('LSE', 'XLON', 'LONDON STOCK EXCHANGE')) return 'LSE';
  return { US: 'NYSE', EU: 'EU' }[market] ?? 'LSE';
}

export function resolveHoldingExchange(holding: TradedHolding): HoldingExchange {
  const text = exchangeTextOf(holding);
  const market = (holding.market ?? '').trim().toUpperCase() || 'UK';
  const matched = findExchangeAlias(text);
  const exchangeKey = matched?.key ?? resolveExchangeKey(text, market);
  const schedule = scheduleOf(exchangeKey);
  return {
    market: schedule.market,
    calendar: schedule.market === 'EU' && /XETR|XFRA|FRANKFURT|DEUTSCHE/.test(text) ? 'FRANKFURT' : schedule.market,
    exchangeKey,
    exchangeLabel: matched?.label ?? (text || schedule.exchange),
    exchangeTimeZone: schedule.timeZone,
    hasExtendedSessionAccess: Boolean(matched && schedule.market === 'US' && schedule.extendedWindows?.length),
  };
}
