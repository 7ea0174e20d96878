/*
 * Checks the derived parts of `FinancialState`: the disposable amount, the base year and the total
 * of the sinking funds. The tests write to the one shared object, so the years are put back after
 * each test and the last test empties the deposits it made.
 */
import { afterEach, expect, test } from 'vitest';
import { Calendar } from '#core/constants';
import { FinancialState, applyFinancialSummary } from '#core/state/financialState';

const startYears = FinancialState.YEARS;

afterEach(() => {
  FinancialState.YEARS = startYears;
});

test('a summary that waits for the main account leaves no stale figures', () => {
  applyFinancialSummary({ netWorth: 10, disposable: -12.5, netWorthDelta: 1, breakdown: { assets: 12, liabilities: 2 } });
  expect([FinancialState.DISPOSABLE, FinancialState.SERVER_ASSETS]).toEqual([-12.5, 12]);
  // This summary has no breakdown and no net worth, so the 12 and 10 from before must turn into
  // null.
  applyFinancialSummary({ mainConfirmationRequired: true, disposable: 3 });
  expect([FinancialState.SERVER_NET_WORTH, FinancialState.SERVER_ASSETS, FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED]).toEqual([
    null,
    null,
    true,
  ]);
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
  // Cloning turns the `TOTAL_DEPOSITS` getter into a fixed 0.1. The setter leaves that out, so the
  // getter still counts the deposit added next.
  const kept = structuredClone(FinancialState.SINKING_FUND);
  FinancialState.SINKING_FUND = kept;
  FinancialState.SINKING_FUND.DEPOSITS.Holiday = 0.2;
  // Summed in pence, 10 + 20 gives 0.3 exactly; adding the floats would give 0.30000000000000004.
  expect(FinancialState.SINKING_FUND.TOTAL_DEPOSITS).toBe(0.3);
  FinancialState.SINKING_FUND.DEPOSITS = {};
});
