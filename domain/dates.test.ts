import { expect, test } from 'vitest';
import { addDays, addMonths, dayInMonth, dayOf, daysBetween, formatDay, parseDay, weekdayOf, type Day } from '#domain/dates';

test('reads only days that exist, and writes them back unchanged', () => {
  for (const text of ['01/01/2024', '29/02/2024', '31/12/1999']) expect(formatDay(parseDay(text)!)).toBe(text);
  for (const text of ['29/02/2023', '31/04/2025', '00/01/2024', '01/13/2024', '1/1/2024', '2024-01-01', '', null, 20240101])
    expect(parseDay(text)).toBeNull();
});

test('counts days and weekdays as the calendar does, through each century’s leap years', () => {
  const wrong: Day[] = [];
  for (const date = new Date(1900, 0, 1); date.getFullYear() < 2101; date.setDate(date.getDate() + 1)) {
    const day = dayOf(date);
    if (daysBetween(addDays(day, -1), day) !== 1 || weekdayOf(day) !== date.getDay()) wrong.push(day);
  }
  expect(wrong).toEqual([]);
});

test('moves by days and months across the ends of months and years', () => {
  expect(addDays(20241231, 1)).toBe(20250101);
  expect(addDays(20240301, -1)).toBe(20240229);
  expect(addMonths(20240131, 1)).toBe(20240229);
  expect(addMonths(20240131, -1)).toBe(20231231);
  expect(addMonths(20240115, -13)).toBe(20221215);
  expect([dayInMonth(20240210, 31), dayInMonth(20240210, 1)]).toEqual([20240229, 20240201]);
  expect(daysBetween(20250329, 20250331)).toBe(2);
  expect(weekdayOf(20261230)).toBe(3);
  expect(dayOf(new Date(2026, 11, 30, 23, 59))).toBe(20261230);
});
