/*
 * Checks how years become two-digit shortcut keys and how a filter's choice is reduced to whole
 * numbers.
 */
import { afterEach, expect, test } from 'vitest';
import { Calendar } from '../constants';
import { FinancialState } from './financialState';
import { normaliseNumericSelection, yearFromSuffix, yearShortcutKeys } from './selections';

const startYears = FinancialState.YEARS;
// The tests share one FinancialState, so replaced years are put back.
afterEach(() => void (FinancialState.YEARS = startYears));

test('year keys leave the month keys alone', () => {
  FinancialState.YEARS = ['2013', '2011', String(Calendar.THIS_YEAR)];
  // 2011 would give 11, which is not above 12, so it gets no key.
  expect(yearShortcutKeys()).toEqual(['00', String(Calendar.THIS_YEAR).slice(-2), '13']);
  expect([yearFromSuffix('13'), yearFromSuffix('55')]).toEqual([2013, null]);
});

test('selections hold whole numbers, all or a fallback', () => {
  const months = (values: unknown) => normaliseNumericSelection(values, 0, 6);
  // 7.9 is floored and x dropped; 0 stands for all and swallows the 4.
  expect([months(['3', '3', '7.9', 'x']), months(['0', '4']), months(undefined), months(' 12 ')]).toEqual([[3, 7], [0], [6], [12]]);
});
