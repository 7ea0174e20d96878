import { afterEach, expect, test } from 'vitest';
import { Calendar, detectPlatform } from '#core/constants';
import { normaliseFilterOptions } from '#core/filterOptions';
import { FinancialState, applyFinancialSummary } from '#core/financialState';
import { normaliseNumericSelection, yearFromSuffix, yearShortcutKeys } from '#core/selections';
import { incomeCategories } from '#core/spendingBuckets';
import { UserState } from '#core/userState';

const startYears = FinancialState.YEARS;

afterEach(() => {
  FinancialState.YEARS = startYears;
});

test('a summary that waits for the main account leaves no stale figures', () => {
  applyFinancialSummary({ netWorth: 10, disposable: -12.5, netWorthDelta: 1, breakdown: { assets: 12, liabilities: 2 } });
  expect([FinancialState.DISPOSABLE, FinancialState.SERVER_ASSETS]).toEqual([-12.5, 12]);
  applyFinancialSummary({ mainConfirmationRequired: true, disposable: 3 });
  expect([FinancialState.SERVER_NET_WORTH, FinancialState.SERVER_ASSETS, FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED]).toEqual([null, null, true]);
  applyFinancialSummary();
  expect(FinancialState.DISPOSABLE).toBe(0);
});

test('the base year is a year even before the ledger is known', () => {
  FinancialState.YEARS = ['2024', '2022', '2023'];
  expect(FinancialState.BASE_YEAR).toBe(2022);
  FinancialState.YEARS = [];
  expect(FinancialState.BASE_YEAR).toBe(Calendar.THIS_YEAR);
});

test('a kept copy of the sinking funds can be put back, and their total goes on', () => {
  FinancialState.SINKING_FUND.DEPOSITS = { Car: 0.1 };
  const kept = structuredClone(FinancialState.SINKING_FUND);
  FinancialState.SINKING_FUND = kept;
  FinancialState.SINKING_FUND.DEPOSITS.Holiday = 0.2;
  expect(FinancialState.SINKING_FUND.TOTAL_DEPOSITS).toBe(0.3);
  FinancialState.SINKING_FUND.DEPOSITS = {};
});

test('year keys leave the month keys alone', () => {
  FinancialState.YEARS = ['2013', '2011', String(Calendar.THIS_YEAR)];
  expect(yearShortcutKeys()).toEqual(['00', String(Calendar.THIS_YEAR).slice(-2), '13']);
  expect([yearFromSuffix('13'), yearFromSuffix('55')]).toEqual([2013, null]);
});

test('selections hold whole numbers, all or a fallback', () => {
  const months = (values: unknown) => normaliseNumericSelection(values, 0, 6);
  expect([months(['3', '3', '7.9', 'x']), months(['0', '4']), months(undefined), months(' 12 ')]).toEqual([[3, 7], [0], [6], [12]]);
});

test('income categories come once, in their first spelling, without the protected one', () => {
  UserState.CATEGORIES.INCOME = ['Salary', 'baseline'];
  FinancialState.TRANSACTION.FILTER_OPTIONS = normaliseFilterOptions({ Income: { categories: [' salary ', null, 'Bonus'] } });
  FinancialState.TRANSACTION.LIST = ['Dividends', 'bonus'].map((category) => ({ ledger: 'Income', date: '01/01/2024', amount: 1, name: 'x', category }));
  expect(incomeCategories()).toEqual(['Salary', 'Bonus', 'Dividends']);
  expect(incomeCategories({ includeProtected: true })).toEqual(['Salary', 'baseline', 'Bonus', 'Dividends']);
});

test('the platform decides the name of the control key', () => {
  expect(['MacIntel', 'Win32', 'Linux x86_64', ''].map((text) => Object.values(detectPlatform(text)).join(' '))).toEqual([
    'macOS ⌘',
    'windows CTRL',
    'linux CTRL',
    'OS CTRL',
  ]);
});
