/*
 * Checks that income categories from settings, filter options and ledger rows merge into one list,
 * whatever their case or outer spaces.
 */
import { expect, test } from 'vitest';
import { normaliseFilterOptions } from './filterOptions';
import { FinancialState } from './financialState';
import { incomeCategories } from './spendingBuckets';
import { UserState } from './userState';

test('income categories come once, in their first spelling, without the protected one', () => {
  UserState.CATEGORIES.INCOME = ['Salary', 'baseline'];
  // The padded, lower-case salary folds into the Salary of the settings, and null becomes an empty
  // text that is skipped.
  FinancialState.TRANSACTION.FILTER_OPTIONS = normaliseFilterOptions({ Income: { categories: [' salary ', null, 'Bonus'] } });
  FinancialState.TRANSACTION.LIST = ['Dividends', 'bonus'].map((category) => ({
    ledger: 'Income',
    date: '01/01/2024',
    amount: 1,
    name: 'x',
    category,
  }));
  expect(incomeCategories()).toEqual(['Salary', 'Bonus', 'Dividends']);
  expect(incomeCategories({ includeProtected: true })).toEqual(['Salary', 'baseline', 'Bonus', 'Dividends']);
});
