import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { Settings } from '#containers/settings/settings';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import type { NotificationRequest } from '#core/notificationRequest';
import { FinancialState } from '#core/state/financialState';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { BrokerageConnection, CapitalAccount, HeldAtOpening } from '#domain/brokerages';
import { settings } from '#settings';
import '../../../ui/styles/main.css';
import { LinkedBrokerage } from './linked-brokerage';

const alpaca = {
  id: 'link-1',
  brokerageName: 'Alpaca',
  brokerageLogoUrl: '',
  connectedAt: '2026-06-01T09:00:00Z',
  disabled: false,
  state: 'connected',
};

const account = (accountId: string, more: Partial<CapitalAccount> = {}) =>
  ({
    accountId,
    connectionId: alpaca.id,
    label: `Account ${accountId}`,
    currency: 'GBP',
    fingerprint: 'f1',
    ready: true,
    confirmationRequired: true,
    reviewRequired: false,
    method: 'invested-cash',
    reconnectionRequired: false,
    source: 'history',
    amount: '1200.50',
    appliedAmount: '0',
    reportedValue: { amount: '1300', currency: 'GBP' },
    ...more,
  }) as CapitalAccount;

let accounts: CapitalAccount[];
let atOpening: HeldAtOpening[];
let connections: BrokerageConnection[];
let answers: Record<string, (body: Record<string, unknown>) => ServerAnswer>;
const sent: { path: string; body: Record<string, unknown> }[] = [];
const shown: NotificationRequest[] = [];
EventBus.subscribe('Notification:Show', (request) => void shown.push(request));

const element = (id: string) => document.getElementById(id) as HTMLInputElement;
const text = (id: string) => element(id).textContent;
const confirmed = () => sent.filter(({ path }) => path === 'POST /api/snaptrade/capital').map(({ body }) => body);
const review = (accountId: string) => EventBus.emit('BrokerageCapital:Review', { accountId });

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  accounts = [];
  atOpening = [];
  connections = [alpaca as BrokerageConnection];
  answers = {};
  answerRequests((path, options) => {
    const route = `${options.method ?? 'GET'} ${path.split('?')[0]}`;
    const body = JSON.parse(options.body || '{}') as Record<string, unknown>;
    sent.push({ path: route, body });
    if (answers[route]) return answers[route](body);
    const brokerages = [{ name: 'Alpaca', slug: 'ALPACA' }, { name: 'Nameless' }];
    return { body: { success: true, accounts, atOpening, connections, brokerages, reserved: 0, limit: 5 } };
  });
  expect(await loadContainers([{ container: Settings }, { container: LinkedBrokerage }])).toBe(true);
});

afterEach(() => {
  vi.useRealTimers();
  sent.length = shown.length = 0;
  removeHost();
});

test('accounts whose amount nobody can prove are asked for once each, and confirmed one after the other', async () => {
  accounts = [account('a'), account('b', { source: 'unknown' }), account('c', { ready: false })];
  FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED = true;
  const statuses: boolean[] = [];
  const stop = EventBus.subscribe('BrokerageCapital:Status', ({ confirmationRequired }) => statuses.push(confirmationRequired));
  EventBus.emit('Portfolio:Change');
  await vi.waitFor(() => expect(shown).toMatchObject([{ sourceKey: 'brokerage-capital:a:f1' }]));
  EventBus.emit('Portfolio:Change');
  window.dispatchEvent(new Event('focus'));

  review('a');
  await vi.waitFor(() =>
    expect([text('settingsCapitalAccount'), element('settingsCapitalAmount').value]).toEqual(['Account a', '1,200.50']),
  );
  expect([text('settingsCapitalReportedValue'), element('settingsCapitalNext').hidden]).toEqual(['£1,300.00', false]);
  // On a slow computer the settings open only now, below the question.
  await EventBus.emitAsync('Settings:OpenTab', { tab: 'connected-accounts' });
  expect(document.activeElement).toBe(element('settingsCapitalAmount'));
  await userEvent.fill(element('settingsCapitalAmount'), '12x');
  element('settingsCapitalConfirm').click();
  await userEvent.fill(element('settingsCapitalAmount'), '-12345.67');
  accounts = [account('a', { confirmationRequired: false }), ...accounts.slice(1)];
  element('settingsCapitalConfirm').click();
  await vi.waitFor(() => expect([text('settingsCapitalAccount'), element('settingsCapitalAmount').value]).toEqual(['Account b', '']));
  expect(confirmed()).toEqual([{ accountId: 'a', amount: '-12345.67', currency: 'GBP', fingerprint: 'f1' }]);

  const changed = 'The figures of this account have changed. Check the amount again.';
  answers['POST /api/snaptrade/capital'] = () => ({ body: { success: false, message: changed } });
  await userEvent.fill(element('settingsCapitalAmount'), '5');
  accounts = [account('b', { fingerprint: 'f2', reportedValue: { amount: '1400', currency: 'GBP' } })];
  element('settingsCapitalConfirm').click();
  await vi.waitFor(() => expect(text('settingsCapitalError')).toBe(changed));
  await vi.waitFor(() => expect(text('settingsCapitalReportedValue')).toBe('£1,400.00'));
  await vi.waitFor(() =>
    expect(element('settingsCapitalPopup').contains(document.activeElement), 'whoever works by keyboard goes on there').toBe(true),
  );
  element('settingsCapitalConfirm').click();
  await vi.waitFor(() => expect(confirmed().at(-1)).toEqual({ accountId: 'b', amount: '5', currency: 'GBP', fingerprint: 'f2' }));
  element('settingsCapitalLater').click();
  expect(element('settingsCapitalPopup').inert).toBe(true);
  expect(statuses.every(Boolean)).toBe(true);
  expect(shown.map(({ sourceKey }) => sourceKey)).toEqual(['brokerage-capital:a:f1']);
  stop();
});

test('who links brokerages and savings after the set-up is asked about each, once they are done there', async () => {
  await EventBus.emitAsync('Settings:OpenTab', { tab: 'connected-accounts' });
  await vi.waitFor(() => expect(isUserBusy()).toBe(true));
  atOpening = [{ place: 'Alpaca', amount: 1250.5 }];
  EventBus.set('SnapTrade:Connections', connections);
  await vi.waitFor(() => expect(EventBus.get('BrokerageCapital:AtOpening')).toEqual(atOpening));
  atOpening = [...atOpening, { place: 'Marcus', amount: 4900, reserveId: 7 }];
  EventBus.emit('Realtime:BanksChanged');
  await vi.waitFor(() => expect(EventBus.get('BrokerageCapital:AtOpening')).toEqual(atOpening));
  const asked = () => shown.map(({ sourceKey, title }) => [sourceKey, title]);
  expect(asked()).toEqual([]);
  element('closeSettingsSideBar').click();
  await vi.waitFor(() => expect(isUserBusy()).toBe(false));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const questions = [
    ['opening-balance:Marcus:7', 'Is £4,900.00 missing from your opening balance?'],
    ['opening-balance:Alpaca', 'Is £1,250.50 missing from your opening balance?'],
  ];
  await vi.waitFor(() => expect(asked()).toEqual(questions.slice(0, 1)));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked(), 'once the first has been read').toEqual(questions);
});

test('the amounts are read again with what the brokerages report, and after a failure with the next figures', async () => {
  accounts = [account('n', { confirmationRequired: false, appliedAmount: '310.00' })];
  EventBus.set('SnapTrade:Connections', connections);
  await vi.waitFor(() => expect(EventBus.get('BrokerageCapital:Accounts')).toEqual(accounts));

  answers['GET /api/snaptrade/capital'] = () => ({ body: { success: false } });
  const reads = () => sent.filter(({ path }) => path === 'GET /api/snaptrade/capital').length;
  const before = reads();
  EventBus.set('SnapTrade:Connections', connections);
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before));
  delete answers['GET /api/snaptrade/capital'];
  accounts = [account('n', { fingerprint: 'f2' })];
  await vi.waitFor(() => {
    EventBus.emit('Portfolio:Change');
    expect(shown).toMatchObject([{ sourceKey: 'brokerage-capital:n:f2' }]);
  });
});

test('a deposit that comes while the question is open changes what is proposed, and asks who has typed to look again', async () => {
  accounts = [account('d')];
  review('d');
  const field = element('settingsCapitalAmount');
  await vi.waitFor(() => expect(field.value).toBe('1,200.50'));
  const read = (fingerprint: string, amount: string) => {
    accounts = [account('d', { fingerprint, amount })];
    EventBus.set('SnapTrade:Connections', connections);
  };
  read('f2', '1300.50');
  await vi.waitFor(() => expect(field.value).toBe('1,300.50'));
  expect(text('settingsCapitalError')).toBe('');
  await userEvent.fill(field, '1250');
  read('f3', '1400.50');
  await vi.waitFor(() => expect(text('settingsCapitalError')).toContain('have changed'));
  expect(field.value).toBe('1,250');
  element('settingsCapitalLater').click();
});

test('the amount from before a reconnection is restored as it was', async () => {
  accounts = [account('r', { reconnectionRequired: true, source: 'previous-confirmation', amount: '750.00' })];
  review('r');
  await vi.waitFor(() => expect(text('settingsCapitalTitle')).toBe('Restore previous brokerage amount'));
  expect([element('settingsCapitalAmount').readOnly, element('settingsCapitalAmount').value]).toEqual([true, '750.00']);
  element('settingsCapitalLater').click();
});

test('brokerages are connected on the aggregator’s own portal only, and disconnected once that is done', async () => {
  const openExternalUrl = vi.fn(async () => {});
  window.externalUrl = { openExternalUrl } as unknown as typeof window.externalUrl;
  EventBus.emit('Settings:OpenTab', { tab: 'connected-accounts' });
  // The tab's page comes by itself once the settings are open.
  const select = await vi.waitFor(() => {
    const found = element('settingsSnapTradeBrokerage') as unknown as HTMLElementTagNameMap['custom-select'];
    expect(found?.visibleOptionCount).toBe(1);
    return found;
  });
  expect(text('settingsSnapTradeSummary')).toBe('1 of 5 connection slots used');
  const buttonText = () => document.querySelector('.capitalAccount button')?.textContent;
  for (const [more, words] of [
    [{}, 'Verified automatically'],
    [{ source: 'user' }, 'Correct amount'],
    [{ reviewRequired: true }, 'Review in Bank Activity'],
  ] as const) {
    EventBus.set('BrokerageCapital:Accounts', [account('a', { confirmationRequired: false, ...more })]);
    expect(buttonText()).toBe(words);
  }
  answers['GET /api/snaptrade/brokerages'] = () => ({ body: { success: false, message: 'SnapTrade doesn’t accept the keys.' } });
  element('settingsSnapTradeRefresh').click();
  await vi.waitFor(() => expect(shown.at(-1)?.message).toBe('SnapTrade doesn’t accept the keys.'));
  delete answers['GET /api/snaptrade/brokerages'];
  element('settingsSnapTradeRefresh').click();
  await vi.waitFor(() => expect(select.visibleOptionCount).toBe(1));
  select.selectValue('ALPACA');
  const portals = [`http://${settings.snapTradePortalHost}/x`, 'https://example.com/x', `https://${settings.snapTradePortalHost}/x`];
  for (const portalUrl of portals) {
    answers['POST /api/snaptrade/connections/portal'] = () => ({ body: { success: true, portalUrl } });
    await vi.waitFor(() => expect(element('settingsSnapTradeConnect').disabled).toBe(false));
    element('settingsSnapTradeConnect').click();
    const isApproved = portalUrl === portals.at(-1);
    await vi.waitFor(() => expect(element('settingsSnapTradeStatus').dataset.tone).toBe(isApproved ? 'pending' : 'error'));
  }
  expect(openExternalUrl.mock.calls).toEqual([[portals.at(-1)]]);
  // The user has turned back there.
  element('settingsSnapTradeRefresh').click();
  await vi.waitFor(() => expect(text('settingsSnapTradeStatus')).toBe('No brokerage was connected.'));

  const disconnect = () => document.querySelector<HTMLButtonElement>('.snaptradeDisconnect');
  answers['DELETE /api/snaptrade/connections/link-1'] = () => ({ body: { success: false } });
  disconnect()!.click();
  element('settingsSnapTradeDisconnectConfirm').click();
  await vi.waitFor(() => expect(text('settingsSnapTradeDisconnectStatus')).toContain('could not be disconnected'));
  delete answers['DELETE /api/snaptrade/connections/link-1'];
  connections = [];
  element('settingsSnapTradeDisconnectConfirm').click();
  await vi.waitFor(() => expect(disconnect()).toBeNull());
  expect(element('settingsSnapTradeDisconnectPopup').inert).toBe(true);
  delete (window as Partial<typeof window>).externalUrl;
});
