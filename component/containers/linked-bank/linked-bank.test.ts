import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Settings } from '#containers/settings/settings';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import type { NotificationRequest } from '#core/notificationRequest';
import { UserState } from '#core/state/userState';
import { BankEvents } from '#core/testing/bankEvents';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { BankAccount, BankConnection } from '#domain/banks';
import '../../../ui/styles/main.css';
import { LinkedBank } from './linked-bank';

const ids = ['aaaaaaaa-bbbb-4ccc-8ddd-eeeeeeeeeeee', 'bbbbbbbb-bbbb-4ccc-8ddd-eeeeeeeeeeee'] as const;
const monzo = { bank: 'MONZO_MONZGB2L', name: 'Monzo' };
const account = {
  accountId: 'a1',
  institutionId: monzo.bank,
  institutionName: 'Monzo',
  configuredCard: null,
  connectionActive: true,
  autoSyncEnabled: true,
  autoImportEnabled: false,
  nextSyncAt: '2026-05-20T14:07:00Z',
  timezone: 'UTC',
  connectionEndsAt: null,
  counts: {},
} as unknown as BankAccount;

let server: { connected: BankConnection[]; pending: BankConnection[]; attention: BankConnection[]; accounts: BankAccount[] };
let answers: Record<string, (body: Record<string, unknown>) => ServerAnswer | Promise<ServerAnswer>>;
const sent: { path: string; body: Record<string, unknown> }[] = [];
const shown: NotificationRequest[] = [];
EventBus.subscribe('Notification:Show', (request) => void shown.push(request));

const element = (id: string) => document.getElementById(id) as HTMLButtonElement;
const text = (id: string) => element(id).textContent;
const cards = () => [...document.querySelectorAll('.serviceConnectionCard')].map(({ ariaLabel }) => ariaLabel);
/** The list may be about to be drawn anew. */
const clickOffer = () => vi.waitFor(() => document.querySelector<HTMLElement>('.recoverBankActivity')!.click());
const asked = (path: string) => sent.filter((request) => request.path === path).map(({ body }) => body);
const start = (bank: object = monzo) => EventBus.emitAsync('LinkedBank:Reconnect', { ...monzo, ...bank });

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  vi.stubGlobal('EventSource', BankEvents);
  server = { connected: [], pending: [], attention: [], accounts: [] };
  Object.assign(UserState.BANKS, { CONNECTED: [], PENDING: [], ATTENTION: [] });
  answers = {};
  answerRequests((path, options) => {
    const [route] = path.split('?');
    const body = JSON.parse(options.body || '{}') as Record<string, unknown>;
    sent.push({ path: route, body });
    if (answers[route]) return answers[route](body);
    if (route === '/goCardless/createRequisition') {
      const link = 'https://bank.example.com/consent';
      server.pending = [{ connectionId: ids[1], ...monzo, id: [], link }];
      return { body: { success: true, status: 'pending', connectionId: ids[1], link } };
    }
    if (route === '/goCardless/institutions')
      return { body: { success: true, supported: true, institutions: [{ label: monzo.name, value: monzo.bank }] } };
    return { body: { success: true, ...server } };
  });
  expect(await loadContainers([{ container: Settings }, { container: LinkedBank }])).toBe(true);
  EventBus.emit('Settings:OpenTab', { tab: 'connected-accounts' });
});

afterEach(() => {
  sent.length = shown.length = 0;
  removeHost();
  vi.unstubAllGlobals();
});

test('a bank is linked from the settings, and every other end is told', async () => {
  await start();
  await start();
  expect(asked('/goCardless/createRequisition')).toEqual([monzo, monzo]);
  expect([text('connectionHeader'), text('connectionStatus')]).toEqual(['Monzo', 'Pending']);
  server = { ...server, pending: [], connected: [{ connectionId: ids[1], ...monzo, id: ['a1'] }], accounts: [account] };
  BankEvents.latest.tell({ connectionId: ids[1], status: 'connected' });
  await vi.waitFor(() => expect(cards()).toEqual(['Monzo account']));
  expect(element('bankConnectionPopup').inert).toBe(true);
  expect(shown).toEqual([]);

  await start();
  server = { ...server, pending: [] };
  BankEvents.latest.tell({ connectionId: ids[1], status: 'expired' });
  await vi.waitFor(() => expect(shown).toMatchObject([{ title: 'Request Expired', tone: 'warning' }]));
});

test('a second click sends nothing, and a full list says why nothing happens', async () => {
  let answer = (_reply: ServerAnswer) => {};
  answers['/goCardless/createRequisition'] = () => new Promise((resolve) => (answer = resolve));
  const first = start();
  await start();
  answer({ body: { success: false, error: { detail: 'Closed until Monday.' } } });
  await first;
  expect(asked('/goCardless/createRequisition')).toHaveLength(1);
  expect(shown).toMatchObject([{ title: 'Institution Down', message: 'Closed until Monday.' }]);

  server.connected = Array.from({ length: 5 }, (_, index) => ({
    connectionId: `${index}`,
    name: `Bank ${index}`,
    bank: `${index}`,
    id: [],
  }));
  EventBus.emit('Realtime:BanksChanged');
  await vi.waitFor(() => expect(text('openBankingConnect')).toBe('Limit Reached'));
  await start();
  expect(shown.at(-1)).toMatchObject({ title: 'Connection Limit Reached' });
  expect(asked('/goCardless/createRequisition')).toHaveLength(1);
});

test('a request that can’t be cancelled goes on, and says so', async () => {
  await start();
  answers['/goCardless/cancel'] = () => ({ body: { success: false, message: 'Approved a moment before.' } });
  element('abortConnection').click();
  await vi.waitFor(() => expect(text('connectionStatus')).toBe('Approved a moment before.'));
  server = { ...server, pending: [], connected: [{ connectionId: ids[1], ...monzo, id: ['a1'] }] };
  BankEvents.latest.tell({ connectionId: ids[1], status: 'connected' });
  await vi.waitFor(() => expect(element('bankConnectionPopup').inert).toBe(true));

  await start();
  answers['/goCardless/cancel'] = () => ({ body: { success: false, message: 'Try again later.' } });
  element('abortConnection').click();
  await vi.waitFor(() => expect(text('connectionStatus')).toBe('Try again later.'));
  BankEvents.latest.tell({ connectionId: ids[1], status: 'expired' });
  await vi.waitFor(() => expect(shown.map(({ title }) => title)).toEqual(['Request Expired']));
});

test('a request that ends while another is watched is told of too, unless it was cancelled here', async () => {
  server = { ...server, pending: [], connected: [], accounts: [], attention: [] };
  const waiting = [ids[0], ids[1]].map((connectionId) => ({ connectionId, ...monzo, id: [], link: 'https://bank.example/' }));
  const follow = async (pending: typeof waiting) => {
    server.pending = pending;
    EventBus.emit('Realtime:BanksChanged');
    await vi.waitFor(() => expect(document.querySelectorAll('.cancelPendingConnection')).toHaveLength(pending.length));
  };
  await follow(waiting);
  await follow(waiting.slice(1));
  expect(shown.map(({ title }) => title)).toEqual(['Bank Not Linked']);
  server.pending = [];
  document.querySelector<HTMLElement>('.cancelPendingConnection')!.click();
  await vi.waitFor(() => expect(asked('/goCardless/cancel')).toHaveLength(1));
  await follow([]);
  expect(shown).toHaveLength(1);
});

test('what was missed is offered until the user has chosen', async () => {
  const recovery = { fromDate: '2025-03-05', accountId: 'a1' };
  server.connected = [{ connectionId: ids[0], ...monzo, id: ['a1'], recovery }];
  server.accounts = [account];
  server.attention = [{ connectionId: ids[1], name: 'Wise', bank: 'WISE', id: [], status: 'expired' }];
  EventBus.emit('Realtime:BanksChanged');
  await vi.waitFor(() => expect(shown.map(({ sourceKey }) => sourceKey)).toEqual([`bank-recovery:${ids[0]}`, `bank-renewal:${ids[1]}`]));
  await clickOffer();
  await vi.waitFor(() => expect(text('bankRecoveryImport')).toBe('Import from 5 March 2025'));
  await vi.waitFor(() => expect(document.activeElement?.outerHTML).toContain('bankRecoveryReview'));
  await userEvent.keyboard('{Escape}');
  expect(element('bankRecoveryPopup').inert).toBe(true);

  await clickOffer();
  await vi.waitFor(() => expect(element('bankRecoveryPopup').inert).toBe(false));
  answers['/api/bank-sync/accounts/a1'] = () => ({ body: { success: false } });
  await vi.waitFor(() => expect(document.activeElement).toBe(element('bankRecoveryReview')));
  element('bankRecoveryReview').click();
  await vi.waitFor(() => expect(text('bankRecoveryError')).toContain('still waiting'));
  await vi.waitFor(() => expect(document.activeElement).toBe(element('bankRecoveryReview')));

  let refuse = () => {};
  answers['/api/bank-sync/accounts/a1'] = () => new Promise((resolve) => (refuse = () => resolve({ body: { success: false } })));
  element('bankRecoveryImport').click();
  await vi.waitFor(() => expect(asked('/api/bank-sync/accounts/a1')).toHaveLength(2));
  element('bankRecoveryLater').click();
  refuse();
  await vi.waitFor(() => expect(shown.at(-1)).toMatchObject({ title: 'Choice Not Saved' }));
  await clickOffer();
  await vi.waitFor(() => expect(element('bankRecoveryPopup').inert).toBe(false));
  delete answers['/api/bank-sync/accounts/a1'];
  server.connected = [{ connectionId: ids[0], ...monzo, id: ['a1'] }];
  element('bankRecoveryReview').click();
  await vi.waitFor(() => expect(element('bankRecoveryPopup').inert).toBe(true));
  expect(asked('/api/bank-sync/accounts/a1').at(-1)).toEqual({ connectionId: ids[0], recoveryChoice: 'review' });
  await vi.waitFor(() => expect(document.querySelector('.recoverBankActivity')).toBeNull());
});

test('once the settings are closed, the user is asked what becomes of missed days, one bank after the other, until "Later"', async () => {
  const recovery = { fromDate: '2025-03-05', accountId: 'a1' };
  server.connected = ids.map((connectionId) => ({ connectionId, ...monzo, id: ['a1'], recovery }));
  const isAsked = () => !element('bankRecoveryPopup').inert;
  const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));
  EventBus.emit('Realtime:BanksChanged');
  await vi.waitFor(() => expect(shown).toHaveLength(2));
  expect(isAsked()).toBe(false);
  element('closeSettingsSideBar').click();
  await vi.waitFor(() => expect(isAsked()).toBe(true), 3000);
  for (let news = 0; news < 4; news += 1) {
    EventBus.emit('Realtime:BanksChanged');
    await wait(200);
  }
  server.connected = server.connected.slice(1);
  element('bankRecoveryImport').click();
  await vi.waitFor(() => expect(isAsked()).toBe(false));
  await wait(250);
  expect(isAsked(), 'the second click of a double one finds no other question').toBe(false);
  await vi.waitFor(() => expect(isAsked()).toBe(true), 3000);
  element('bankRecoveryLater').click();
  shown.length = 0;
  EventBus.emit('Realtime:BanksChanged');
  await vi.waitFor(() => expect(shown).toHaveLength(1));
  await wait(1250);
  expect(isAsked(), 'nobody is asked again').toBe(false);
});

test('a setting of an account is saved at once, and put back when it is refused', async () => {
  server.connected = [{ connectionId: ids[0], ...monzo, id: ['a1'] }];
  server.accounts = [account];
  EventBus.emit('Realtime:BanksChanged');
  const manage = await vi.waitFor(() => {
    const button = document.querySelector<HTMLButtonElement>('.bankSyncAccountManage');
    expect(button).toBeTruthy();
    return button!;
  });
  manage.click();
  const toggle = () => document.querySelector<HTMLInputElement>('[data-bank_sync_auto_import]')!;
  answers['/api/bank-sync/accounts/a1'] = () => ({ body: { success: false, message: 'Reconnect this bank.' } });
  toggle().click();
  await vi.waitFor(() => expect(shown.at(-1)).toMatchObject({ title: 'Setting Not Saved', message: 'Reconnect this bank.' }));
  await vi.waitFor(() => expect(toggle().checked).toBe(false));

  answers['/api/bank-sync/accounts/a1'] = (change) => {
    server.accounts = [{ ...account, ...change }];
    return { body: { success: true, account: server.accounts[0] } };
  };
  toggle().focus();
  toggle().click();
  await vi.waitFor(() => expect([toggle().checked, toggle().disabled, document.activeElement]).toEqual([true, false, toggle()]));
  expect(document.querySelector('.bankSyncAccountSettings')!.classList).toContain('is-open');
});

test('an account says why it has nothing new, until it is lost', async () => {
  const trouble = 'The bank is being maintained.';
  const failed = { ...account, latestSync: { status: 'failed', trouble } };
  server.connected = [{ connectionId: ids[0], ...monzo, id: ['a1'] }];
  for (const [told, isShown] of [
    [failed, true],
    [{ ...failed, connectionActive: false, mappingCounts: { active: 0, paused: 1 } }, false],
    [account, false],
  ] as const) {
    server.accounts = [told];
    EventBus.emit('Realtime:BanksChanged');
    const list = () => text('bankConnectionList')!;
    const status = told.connectionActive ? 'Connected' : 'Reconnect required';
    await vi.waitFor(() => expect([list().includes(trouble), list().includes(status)]).toEqual([isShown, true]));
  }
});

test('a bank that is disconnected already, though choices for its payments are kept, can’t be disconnected again', async () => {
  const kept = { ...account, connectionActive: false, mappingCounts: { active: 0, paused: 1 } };
  const disconnect = () => document.querySelectorAll('.bankSyncAccountCard .revokeBankConnection');
  for (const [attention, count] of [
    [[{ connectionId: ids[0], ...monzo, id: ['a1'], status: 'expired' }], 1],
    [[], 0],
  ] as const) {
    server = { ...server, attention: [...attention] as unknown as BankConnection[], accounts: [kept] };
    EventBus.emit('Realtime:BanksChanged');
    await vi.waitFor(() => expect([cards()[0], disconnect().length]).toEqual(['Monzo account', count]));
  }
});

test('how a further account of a linked bank is added is said as long as banks can be linked', async () => {
  server.connected = [{ connectionId: ids[0], ...monzo, id: ['a1'] }];
  for (const success of [true, false]) {
    answers['/goCardless/institutions'] = () => ({ body: { success, supported: true, institutions: [] } });
    EventBus.emit('Realtime:BanksChanged');
    await vi.waitFor(() => expect(text('bankChoiceNote')!.includes('link it again')).toBe(success));
  }
});

test('a bank is only disconnected after a question, which says what is lost and what becomes of savings there', async () => {
  server = {
    ...server,
    connected: [{ connectionId: ids[0], ...monzo, id: ['a1'] }],
    accounts: [{ ...account, counts: { needs_review: 1 } }],
  };
  EventBus.set('BrokerageCapital:AtOpening', [{ place: 'Monzo', amount: 5400 }]);
  EventBus.emit('Realtime:BanksChanged');
  const disconnect = () => document.querySelector<HTMLElement>('.bankSyncAccountCard .revokeBankConnection')!.click();
  await vi.waitFor(disconnect);
  await vi.waitFor(() => expect(text('settingsQuestionTitle')).toBe('Disconnect Monzo?'));
  expect(text('settingsQuestionText')).toContain('One payment that waits for your review will be lost');
  expect(text('settingsQuestionText')).toContain('£5,400.00 goes back from Rava Devi to your main account.');
  element('settingsQuestionNo').click();
  await vi.waitFor(() => expect(element('settingsQuestionPopup').ariaHidden).toBe('true'));
  expect(asked('/goCardless/revoke')).toEqual([]);
  disconnect();
  element('settingsQuestionYes').click();
  await vi.waitFor(() => expect(asked('/goCardless/revoke')).toHaveLength(1));
});
