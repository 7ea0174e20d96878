import { expect, test } from 'vitest';
import type { BankAccount } from '#domain/banks';
import { formatDate, formatDateTime, formatNextSync, getAccountLabel } from './accountWords';

const account = (accountId: string, institutionId: string, institutionName: string) =>
  ({
    accountId,
    institutionId,
    institutionName,
    connectionActive: true,
    autoSyncEnabled: true,
    nextSyncAt: '2026-01-05T23:07:00Z',
    timezone: 'UTC',
  }) as BankAccount;

test('accounts of one bank are told apart by their number', () => {
  const all = [account('1', 'm', ' Monzo '), account('2', 'w', 'Wise'), account('3', 'm', 'Monzo'), account('4', 'x', '')];
  expect(all.map((each) => getAccountLabel(each, all))).toEqual(['Monzo 1', 'Wise account', 'Monzo 2', 'Connected account']);
});

test('times are told in the account’s own zone, and what is not known in words', () => {
  const shown = account('1', 'm', 'Monzo');
  expect(formatDateTime('2026-01-05T23:07:00Z', 'Asia/Tokyo')).toBe('6 Jan, 08:07');
  expect(formatDate('2026-01-05T23:07:00Z', 'Nowhere/Land')).toBe('5 January 2026');
  expect([formatDateTime(null), formatDate('soon')]).toEqual(['Not yet', 'Unavailable']);
  expect(
    [{}, { nextSyncAt: null }, { connectionActive: false }, { autoSyncEnabled: false }].map((change) =>
      formatNextSync({ ...shown, ...change }),
    ),
  ).toEqual(['23:07', 'Being scheduled', 'Unavailable', 'Automatic sync is off']);
});
