import { expect, test } from 'vitest';
import { formatMoney } from '#core/amounts';
import { readTypedAmount } from '#domain/typedAmount';
import { parseNumberText } from '#core/motion/numberText';
import { UserState } from '#core/state/userState';
import { currencies } from '#domain/currencies';
import type { LedgerEntry } from '#domain/ledger/entry';
import { searchMatcher } from '#domain/ledger/search';
import { readAmounts } from './amounts';

test('in every region amounts are typed, found, counted up and imported as they are shown', () => {
  const entry = { name: 'Lidl', date: '05/06/2026', ledger: 'Spending', amount: 1240.5 } as LedgerEntry;
  const wrong = Object.entries(currencies).filter(([region, { CODE: currency }]) => {
    UserState.REGION = region;
    const shown = formatMoney(1240.5);
    const typed = readTypedAmount(shown, { region: null, currency, isSigned: false, places: 2, limit: 1e10, isRate: false });
    const { value, decimals } = parseNumberText(shown);
    const [imported] = readAmounts([shown], 'United Kingdom' === region ? null : region);
    return !(typed.amount === 1240.5 && value === 1240.5 && decimals === 2 && imported.pence === 124_050 && searchMatcher(shown)(entry));
  });
  UserState.REGION = null;
  expect(wrong.map(([region, { SYMBOL }]) => `${region} ${SYMBOL}`)).toEqual([]);
});

test.each([
  ['Bs.12.50', 'Venezuela'],
  ['kr. 12,50', 'Denmark'],
  ['Fr. 12.50', 'Switzerland'],
  ['Rs. 12.50', 'India'],
  ['12.50(Dr)', 'India'],
  ['￥12.50', 'Japan'],
  ['US$12.50', 'USA'],
  ['$ 12,50', 'Uruguay'],
  ['K12.50', 'Zambia'],
  ['12,50 FCFA', 'Central African Republic'],
])('%s is read in %s', (cell, region) => {
  expect(Math.abs(readAmounts([cell], region)[0].pence ?? 0)).toBe(1250);
});

test('names that look like an amount of some currency are names', () => {
  const names = ['Q8', 'M6 Toll', 'K2 Sports', 'R1 Gym'];
  const entries = names.map((name) => ({ name, date: '05/07/2026', ledger: 'Spending', amount: 81.26 }) as LedgerEntry);
  const found = ['Q8', 'M6', 'K2', 'R1'].map((text) => entries.filter(searchMatcher(text)).map(({ name }) => name));
  expect(found).toEqual(names.map((name) => [name]));
});
