import { daysInMonth, formatDay, makeDay, monthNames, yearOf, yearOfMonth, type Day } from '#domain/dates';
import type { HeatMapReply } from '#domain/ledger/graphs';
import { kindRules } from '#domain/ledger/kinds';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';
import { fromPence, toPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

const MONTHS = monthNames.map((name) => name.slice(0, 3));
const COLOUR = '61, 158, 255';

/** What was spent on every day of the chosen years, as the ledger's day totals show it. */
export function spendingHeatMap(book: LedgerBook, years: readonly number[], today: Day, currency: string): HeatMapReply {
  const shownYears = listedYears(book, years, today);
  const cells = shownYears.flatMap((year, group) =>
    MONTHS.flatMap((_label, month) => {
      const spent = spentByDate(book.get(year * 12 + month) ?? []);
      return Array.from({ length: daysInMonth(year, month + 1) }, (_day, index) => ({
        x: index + 1,
        y: group * 12 + month + 1,
        pence: spent.get(index + 1) ?? 0,
        search: formatDay(makeDay(year, month + 1, index + 1)),
      }));
    }),
  );
  const largest = cells.reduce((most, { pence }) => Math.max(most, pence), 1);
  const isGrouped = shownYears.length > 1;
  return {
    matrixData: cells.map(({ x, y, pence, search }) => ({
      x,
      y,
      v: fromPence(pence),
      bg: `rgba(${COLOUR}, ${strength(pence, largest)})`,
      search,
      tooltip: `${search}: ${currency}${fromPence(pence).toFixed(2)}`,
    })),
    meta: {
      rowLabels: shownYears.flatMap(() => MONTHS),
      groupLabels: isGrouped ? shownYears.map(String) : [],
      groupSize: isGrouped ? 12 : 0,
      showGroupLines: isGrouped,
      rowCount: shownYears.length * 12,
    },
  };
}

/** The chosen years in which anything happened, and always the present one among them: a mistyped date adds one year, not a thousand. */
function listedYears(book: LedgerBook, years: readonly number[], today: Day): number[] {
  const known = new Set([yearOf(today), ...monthsOf(book, [ALL_MONTHS]).map(yearOfMonth)]);
  const listed = [...known].filter((year) => years.includes(ALL_YEARS) || years.includes(year));
  return listed.length > 0 ? listed.sort((first, second) => first - second) : years.slice(0, 1);
}

/** One rent payment would pale every other day; the root keeps small days apart. */
function strength(pence: Pence, largest: Pence): number {
  return Math.round((0.04 + 0.96 * Math.sqrt(pence / largest)) * 1000) / 1000;
}

const spentByDate = remembered((rows: LedgerMonth) => {
  const spent = new Map<number, Pence>();
  for (const row of rows) {
    if (kindRules[row.ledger].side !== 'spending') continue;
    const date = Number(row.date.slice(0, 2));
    spent.set(date, (spent.get(date) ?? 0) + toPence(row.amount));
  }
  return spent;
});
