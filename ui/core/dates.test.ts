import { expect, test } from 'vitest';
import {
  formatDate,
  formatLongDate,
  formatYearsMonths,
  getDatePart,
  isDateBefore,
  nthMonthlyDate,
  parseDayMonthYear,
  toDayMonthYear,
  toLocalMidnight,
} from '#core/dates';

test('date parts are read from every form the workspace meets', () => {
  const dates: [unknown, number[]][] = [
    ['5/1/2024', [5, 1, 2024]],
    ['31/02/2024', [2, 3, 2024]],
    ['2024-01-05T23:59:00Z', [5, 1, 2024]],
    [1_700_000_000_000, [new Date(1_700_000_000_000).getDate(), 11, 2023]],
    [1_700_000_000, [new Date(1_700_000_000_000).getDate(), 11, 2023]],
    ['', [Number.NaN, Number.NaN, Number.NaN]],
  ];
  for (const [value, parts] of dates) expect([0, 1, 2].map((index) => getDatePart(value, index))).toEqual(parts);
  expect(getDatePart('', 5)).toBeNaN();
  expect(() => getDatePart('5/1/2024', 5)).toThrow('Invalid index 5 for getDatePart');
});

test('a date is written in each of the four formats', () => {
  const formats = ['DD/MM/YYYY', 'DD-MM-YYYY', 'YYYY-MM-DD', 'DD-MMM-YYYY'] as const;
  expect(formats.map((format) => formatDate('2024-01-05', format))).toEqual(['05/01/2024', '05-01-2024', '2024-01-05', '05-JAN-2024']);
  expect(formatDate('31/02/2024', 'DD/MM/YYYY', 'DD/MM/YYYY')).toBe('02/03/2024');
  expect(() => formatDate('soon')).toThrow('Invalid date provided.');
});

test('only days that exist are ledger dates', () => {
  for (const text of ['05/01/2024', ' 5/1/2024 ', '29/02/2024']) expect(parseDayMonthYear(text)).toBeInstanceOf(Date);
  for (const text of ['29/02/2023', '31/04/2024', '05/01/24', '05-01-2024', '', null]) expect(parseDayMonthYear(text)).toBeNull();

  const midnight = new Date(2024, 0, 5);
  for (const value of ['05/01/2024', 'on 2024-01-05T23:30:00Z', new Date(2024, 0, 5, 14)]) expect(toLocalMidnight(value)).toEqual(midnight);
  for (const value of ['5/1/2024', '31/04/2024', '00/01/2024', undefined]) expect(toLocalMidnight(value)).toBeNull();
  expect([toDayMonthYear(midnight), toDayMonthYear(new Date(Number.NaN)), toDayMonthYear('x')]).toEqual(['05/01/2024', '', 'x']);
});

test('monthly payments keep to the end of short months', () => {
  const payments: [string, number, string][] = [
    ['31/01/2024', 1, '31/01/2024'],
    ['31/01/2024', 2, '29/02/2024'],
    ['31/01/2024', 3, '31/03/2024'],
    ['31/01/2024', -2, '31/12/2023'],
    ['29/02/2024', 13, '28/02/2025'],
    ['31/02/2024', 2, ''],
    ['31/01/2024', 1.5, ''],
  ];
  for (const [start, n, date] of payments) expect(nthMonthlyDate(start, n)).toBe(date);
});

test('days compare, and periods read as words', () => {
  expect([isDateBefore('01/01/2024', '02/01/2024'), isDateBefore('01/01/2024', '01/01/2024'), isDateBefore('01/01/2024', null)]).toEqual([
    true,
    false,
    null,
  ]);
  expect([formatLongDate('22/03/2025'), formatLongDate('30/02/2025')]).toEqual(['22nd Mar 2025', '']);
  expect([2.25, 0.5, 13 / 12, 1.99].map((years) => formatYearsMonths(years))).toEqual([
    '2 years, 3 months',
    '6 months',
    '1 year, 1 month',
    '2 years',
  ]);
  expect([formatYearsMonths(2.25, true), formatYearsMonths(0, true)]).toEqual(['2 y, 3 mo', '0 months']);
});
