import { beforeEach, expect, test } from 'vitest';
import { applyBanksPayload, normaliseConnectionId, resolveConnectionStatus } from '#core/state/bankConnections';
import { UserState } from '#core/state/userState';

const id = 'aaaaaaaa-bbbb-4ccc-8ddd-eeeeeeeeeeee';

beforeEach(() => localStorage.clear());

test('accounts that are gone leave nothing behind, the others keep what is theirs', () => {
  const kept = {
    'gocardless.acc1.balance': '1',
    'gocardless.fetch.acc%202.2025-01-01.2025-01-31': '[]',
    'gocardless.lastViewed': 'acc1',
    'gocardless.fetch.accounts': JSON.stringify({ accounts: { acc1: {}, x: { accountId: 'acc 2' } } }),
  };
  const gone = {
    'gocardless.acc3.spending': '1',
    'gocardless.fetch.acc3.latest': '[]',
    'gocardless.lastViewed.b': 'acc3',
    'gocardless.fetch.accounts.broken': '{',
    'gocardless.fetch.accounts.old': JSON.stringify({ accounts: { acc3: {} } }),
  };
  for (const [key, value] of Object.entries({ ...kept, ...gone })) localStorage.setItem(key, value);
  localStorage.setItem('gocardless.fetch.accounts', JSON.stringify({ accounts: { acc1: {}, x: { accountId: 'acc 2' }, acc3: {} } }));

  applyBanksPayload({ success: true, banks: [{ connectionId: id, id: ['acc1', ' acc 2 '] }] });
  expect({ ...localStorage }).toEqual(kept);
  expect(UserState.BANKS.CONNECTED).toHaveLength(1);
});

test('the kept reply follows the newest lists under its old versions', () => {
  localStorage.setItem(
    'cache.gocardless.banks',
    JSON.stringify({ version: 'banks:1', data: { success: true, connected: [{ id: ['old'] }] } }),
  );
  applyBanksPayload({ success: true, connected: [], pending: [{ connectionId: id }] });
  const lists = { connected: [], banks: [], pending: [{ connectionId: id }], attention: [] };
  expect(JSON.parse(localStorage.getItem('cache.gocardless.banks')!)).toEqual({ version: 'banks:1', data: { success: true, ...lists } });
});

test('the outcome of a connection is read from the list it stands in', () => {
  const payload = (list: string, entry: object) => ({ success: true, [list]: [{ connectionId: id, ...entry }] });
  const outcome = (reply: object) => resolveConnectionStatus(id.toUpperCase(), reply as Parameters<typeof resolveConnectionStatus>[1]);
  expect(outcome(payload('connected', { name: 'Bank' }))).toMatchObject({ connectionId: id, institutionName: 'Bank', status: 'connected' });
  expect(outcome(payload('attention', { status: ' Expired' }))?.status).toBe('expired');
  expect(outcome(payload('attention', {}))?.status).toBe('failed');
  expect(outcome({ success: true })).toEqual({ connectionId: id, status: 'cancelled', resourceVersions: undefined });
  for (const undecided of [payload('pending', {}), payload('attention', { status: 'revoked' }), { success: false }])
    expect(outcome(undecided)).toBeNull();
  expect(normaliseConnectionId(id.replace('-4', '-1'))).toBeNull();
});
