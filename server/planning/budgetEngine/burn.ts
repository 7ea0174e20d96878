import type { BudgetInsights, BurnForecastInsight, BurnForecastSeries } from '#domain/budgets';
import { dateOf, dateText, daysInMonth, monthIndexOfDay, monthNames, yearOf, yearOfMonth, type Day } from '#domain/dates';
import { fromPence, sumOf, type Pence } from '#domain/money';
import { firstDay, firstWholeMonth, type LedgerBook } from '#server/ledger/book';
import { burnWords, type BurnWords } from './burnWords';
import { forecastMonth } from './forecast';
import { monthsOfScope, type Allowance, type BudgetData, type BudgetScope } from './scope';
import { cumulate, dailySpend, figuresOfMonths } from './spend';

type Line = (number | null)[];

const LONGEST_MONTH = 31;

const numberOf = (month: number): number => (month % 12) + 1;
const nameOf = (month: number): string => `${monthNames[month % 12]} ${yearOfMonth(month)}`;
const upTo = (count: number): number[] => Array.from({ length: count }, (_, index) => index + 1);

/** How fast the money of an allowance goes, as a graph and in words. */
export function burnInsights(
  data: BudgetData,
  scope: BudgetScope,
  allowance: Allowance,
  currency: string,
): BudgetInsights['previewBurnInsights'][string] {
  const [month, ...others] = monthsOfScope(scope, scope.years);
  if (month === undefined || allowance.size === 0) return {};
  if (others.length === 0) return allowance.has(yearOfMonth(month)) ? { monthly: oneMonth(data, month, allowance, currency) } : {};

  const hasYears = scope.months.length === 12 && scope.years.length > 1;
  const shared = { ...describe(data, monthsOfScope(scope, [...allowance.keys()]), allowance, currency), canToggleGranularity: hasYears };
  return {
    monthly: { ...shared, graphMode: 'monthly', chart: monthByMonth(data, scope, allowance) },
    ...(hasYears && { yearly: { ...shared, graphMode: 'yearly', chart: yearByYear(data, allowance) } }),
  };
}

function describe({ book, today }: BudgetData, months: readonly number[], allowance: Allowance, currency: string): BurnWords {
  const [month, ...others] = months;
  const isOver = months.every((each) => each < monthIndexOfDay(today));
  const figures = { ...figuresOfMonths(book, allowance, months), period: others.length === 0 ? nameOf(month) : `${months.length} months` };
  const begins = firstDay(book);
  const isWhole = others.length > 0 || month >= firstWholeMonth(book) || !Number.isFinite(begins);
  const words = burnWords(currency);
  if (isWhole) return isOver ? words.past(figures) : words.open(figures);

  const since = yearOf(begins) === yearOfMonth(month) ? dateText(begins) : `${dateText(begins)} ${yearOf(begins)}`;
  return month < monthIndexOfDay(begins) ? words.unknown(figures, since) : words.begun(figures, since, isOver);
}

function oneMonth(data: BudgetData, month: number, allowance: Allowance, currency: string): BurnForecastInsight {
  const { book, today } = data;
  const { monthly: limit, categories } = allowance.get(yearOfMonth(month))!;
  const labels = upTo(daysInMonth(yearOfMonth(month), numberOf(month)));
  const earlier = (distance: number): Line | undefined =>
    book.has(month - distance) && month - distance >= firstWholeMonth(book)
      ? monthLine(book, month - distance, categories, today).slice(0, labels.length)
      : undefined;
  const chart: BurnForecastSeries = {
    labels,
    actual: monthLine(book, month, categories, today),
    previousMonth: earlier(1),
    sameMonthLastYear: earlier(12),
    budget: labels.map(() => fromPence(limit)),
    month: numberOf(month),
    year: yearOfMonth(month),
  };
  const entry = { graphMode: 'monthly', canToggleGranularity: false } as const;
  const date = dateOf(today);
  const forecast = month === monthIndexOfDay(today) ? forecastMonth(data, categories, labels.length) : null;
  if (!forecast) return { ...entry, ...describe(data, [month], allowance, currency), chart };

  const { course, isByEarlierMonths } = forecast;
  const days = dailySpend(book, month, categories);
  const spentUntil = cumulate(days).slice(0, date + 1);
  const reachedOn = [...spentUntil, ...course.slice(date + 1)].findIndex((pence, on) => on > 0 && pence! >= limit);
  const words = burnWords(currency).runningMonth({
    limit,
    spent: spentUntil[date],
    due: sumOf(days.slice(date + 1)),
    date,
    monthName: monthNames[month % 12],
    expected: course.at(-1)!,
    isByEarlierMonths,
    reachedOn: Math.max(0, reachedOn),
  });
  return { ...entry, ...words, chart: { ...chart, forecast: toLine(course).slice(1), hitDay: reachedOn > date ? reachedOn : 0 } };
}

/** A line for each month that the ledger knows and that has begun. */
function monthByMonth({ book, today }: BudgetData, scope: BudgetScope, allowance: Allowance): BurnForecastSeries {
  const labels = upTo(LONGEST_MONTH);
  const months = monthsOfScope(scope, [...allowance.keys()]).filter((month) => month <= monthIndexOfDay(today) && book.has(month));
  return {
    labels,
    actualLines: months.map((month) => ({
      label: nameOf(month),
      legendLabel: `${monthNames[month % 12].slice(0, 3)} ${String(yearOfMonth(month)).slice(-2)}`,
      data: monthLine(book, month, allowance.get(yearOfMonth(month))!.categories, today),
    })),
    budget: labels.map(() => fromPence(latest(allowance))),
    tooltipTitleMode: 'day',
  };
}

function yearByYear({ book, today }: BudgetData, allowance: Allowance): BurnForecastSeries {
  const labels = monthNames.map((name) => name.slice(0, 3));
  const begun = [...allowance].filter(([year]) => year <= yearOf(today));
  return {
    labels,
    actualLines: begun.map(([year, { categories }]) => {
      const months = labels.map((_, index) => sumOf(dailySpend(book, year * 12 + index, categories)));
      const isToCome = (index: number): boolean => year * 12 + index > monthIndexOfDay(today);
      return {
        label: String(year),
        legendLabel: String(year),
        data: toLine(cumulate(months)).map((value, index) => (isToCome(index) ? null : value)),
      };
    }),
    budget: labels.map(() => fromPence(latest(allowance) * labels.length)),
    tooltipTitleMode: 'label',
  };
}

/** Everything spent up to each date of the month, from the ledger's first day on and as far as it has come. */
function monthLine(book: LedgerBook, month: number, categories: readonly string[], today: Day): Line {
  const length = daysInMonth(yearOfMonth(month), numberOf(month));
  const thisMonth = monthIndexOfDay(today);
  const last = month < thisMonth ? length : month === thisMonth ? dateOf(today) : 0;
  const first = month === monthIndexOfDay(firstDay(book)) ? dateOf(firstDay(book)) : 1;
  const course = toLine(cumulate(dailySpend(book, month, categories)).slice(0, length + 1));
  return course.map((value, date) => (date >= first && date <= last ? value : null)).slice(1);
}

function latest(allowance: Allowance): Pence {
  return [...allowance.values()].at(-1)!.monthly;
}

function toLine(course: readonly (Pence | null)[]): Line {
  return course.map((pence) => (pence === null ? null : fromPence(pence)));
}
