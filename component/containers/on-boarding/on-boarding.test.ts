import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#containers/shared-ui/select/customSelect';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { ApiClient } from '#core/service/apiClient';
import { UserState } from '#core/state/userState';
import { BankEvents } from '#core/testing/bankEvents';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { LoginPayload } from '#domain/session';
import '../../../ui/styles/main.css';
import { OnBoarding } from './on-boarding';

type Answers = Record<string, (body: Record<string, unknown>) => ServerAnswer | Promise<ServerAnswer>>;

const monzo = { label: 'Monzo', value: 'MONZO_MONZGB2L' };
const connectionId = 'aaaaaaaa-bbbb-4ccc-8ddd-eeeeeeeeeeee';
const sent: { path: string; body: Record<string, unknown> }[] = [];
const warnings: string[] = [];
const completed: LoginPayload[] = [];
EventBus.subscribe('Notification:Show', ({ title = '' }) => warnings.push(title));
EventBus.subscribe('OnBoarding:Completed', (reply) => completed.push(reply));

const element = <T extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as T;
const click = (id: string) => element(id).click();
const choose = (id: string, value: string) => element<HTMLElementTagNameMap['custom-select']>(id).selectValue(value);
const page = () => element('pageIndicator').textContent;
const messages = () => [...document.querySelectorAll('.field-error')].map(({ textContent }) => textContent).filter(Boolean);
const connectButton = () => document.querySelector<HTMLButtonElement>('.OB_connectBankAccount')!;
const setUps = () => sent.filter(({ path }) => path === '/onboarded').map(({ body }) => body);

async function openWizard(answers: Answers = {}): Promise<void> {
  answerRequests((path, options) => {
    const body = JSON.parse(options.body || '{}') as Record<string, unknown>;
    sent.push({ path, body });
    return answers[path.split('?')[0]]?.(body) ?? { body: { success: true } };
  });
  expect(await loadContainers([{ container: OnBoarding }])).toBe(true);
}

async function fillPages(): Promise<void> {
  click('nextOnboardPage');
  choose('OB_region', 'United Kingdom');
  click('nextOnboardPage');
  await userEvent.fill(element('OB_baseline'), '1000');
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(element('OB_bankName'), 'monzo');
  choose('OB_typeOfCard', 'DEBIT');
  click('OB_addBankAccount');
}

/** The first card's bank now waits for consent. */
async function askMonzo(): Promise<void> {
  connectButton().click();
  await vi.waitFor(() =>
    expect([element('OB_bankPickerPopup').ariaHidden, element('OB_bankInstitution').disabled]).toEqual(['false', false]),
  );
  choose('OB_bankInstitution', monzo.value);
  click('OB_openBankingConnect');
  await vi.waitFor(() => expect(connectButton().textContent).toContain('Pending Approval'));
}

beforeEach(() => {
  document.documentElement.dataset.theme = 'dark';
  localStorage.clear();
  vi.stubGlobal('EventSource', BankEvents);
  UserState.CARDS.DEBIT = [];
  UserState.CARDS.CREDIT = [];
  UserState.BANKS = { CONNECTED: [], PENDING: [], ATTENTION: [] };
  for (const list of [sent, warnings, completed]) list.length = 0;
});

afterEach(() => {
  document.querySelector('on-boarding-container')?.remove();
  removeHost();
  vi.unstubAllGlobals();
});

test('each page refuses what makes no sense, and says so at the field', async () => {
  await openWizard();
  expect(element('OB_username').textContent).toBe('Beta Tester');
  click('nextOnboardPage');
  click('nextOnboardPage');
  expect([page(), messages()]).toEqual(['2', ['Choose your home region from the list.']]);
  choose('OB_region', 'Germany');
  click('nextOnboardPage');

  const balances = [
    ['', '', 'Enter the amount you own right now. It can’t be 0.'],
    ['0', '', 'Enter the amount you own right now. It can’t be 0.'],
    ['12,3456', '', 'Enter at most 2 decimals.'],
    ['850,20', '-5', 'Enter it without a minus.'],
    ['1000', '1000.01', 'This is more than your baseline cash.'],
  ];
  for (const [baseline, reserve, message] of balances) {
    await userEvent.fill(element('OB_baseline'), baseline);
    await userEvent.fill(element('OB_emergency'), reserve);
    await userEvent.keyboard('{Enter}');
    expect([page(), messages()]).toEqual(['3', [message]]);
  }
  for (const [baseline, reserve] of [
    ['1000', '1000'],
    ['-250.75', ''],
  ]) {
    await userEvent.fill(element('OB_baseline'), baseline);
    await userEvent.fill(element('OB_emergency'), reserve);
    click('nextOnboardPage');
    expect(page()).toBe('4');
    click('previousOnboardPage');
  }
  click('nextOnboardPage');

  click('nextOnboardPage');
  expect([page(), messages()]).toEqual(['4', ['Add a debit account before you go on.']]);
  await userEvent.type(element('OB_bankName'), 'hsbc{Enter}');
  expect(messages()).toEqual(['Choose whether it is a credit or a debit account.']);
  for (const [name, type] of [
    ['HSBC', 'CREDIT'],
    ['hsbc', 'DEBIT'],
    ['monzo', 'DEBIT'],
  ]) {
    await userEvent.fill(element('OB_bankName'), name);
    choose('OB_typeOfCard', type);
    await userEvent.keyboard('{Enter}');
  }
  expect(UserState.CARDS).toMatchObject({ CREDIT: ['Hsbc'], DEBIT: ['Monzo'] });
  expect(warnings).toEqual(['Emergency Amount Too High', 'Debit Card Required', 'Card Already Exists']);
});

test('a set-up without an answer stays as it is and is sent again, until the server has it', async () => {
  const answers: (() => ServerAnswer)[] = [
    () => {
      throw new Error('The server cannot be reached.');
    },
    () => ({ body: { success: false, code: 'ONBOARDING_SETUP_REJECTED', message: 'No.' } }),
    () => ({ body: { success: true, hasOnboarded: true, userId: 7 } }),
  ];
  await openWizard({ '/onboarded': () => answers.shift()!() });
  await fillPages();
  click('nextOnboardPage');
  click('nextOnboardPage');
  click('nextOnboardPage');
  await vi.waitFor(() => expect(element('nextOnboardPage').textContent).toBe('Retry'));
  document.querySelector<HTMLElement>('[data-ob-step-nav="3"]')!.click();
  expect([page(), element('previousOnboardPage').disabled, element('page5').inert]).toEqual(['5', true, true]);

  click('nextOnboardPage');
  await vi.waitFor(() => expect(element('nextOnboardPage').textContent).toBe('Finish'));
  click('previousOnboardPage');
  expect(page()).toBe('4');
  click('nextOnboardPage');
  click('nextOnboardPage');
  await vi.waitFor(() => expect(completed).toMatchObject([{ userId: 7 }]));
  const setUp = {
    region: 'United Kingdom',
    baseline: '1000.00',
    reserve: '0.00',
    cards: { DEBIT: ['Monzo'], CREDIT: [] },
    bankMappings: [],
  };
  expect(setUps()).toEqual([setUp, setUp, setUp].map((each) => ({ ...each, year: new Date().getFullYear() })));
  expect(warnings).toEqual(['Setup Not Saved', 'Setup Not Saved']);
  expect(document.querySelector('on-boarding-container')).toBeNull();
});

test('a card is linked once its bank says so, and takes its account into the set-up', async () => {
  const account = { accountId: 'acc-1', institutionId: monzo.value, connectionActive: true };
  let cancels = 0;
  await openWizard({
    '/goCardless/institutions': () => ({ body: { success: true, supported: true, institutions: [monzo, monzo, { label: ' ' }] } }),
    '/goCardless/createRequisition': () => ({ body: { status: 'pending', connectionId, link: 'https://api.lumeto.localhost/consent' } }),
    '/goCardless/getBanks': () => ({ body: { success: false } }),
    '/goCardless/cancel': () => ({ body: { success: ++cancels > 1, message: 'Not now' } }),
    '/api/bank-sync/status': () => ({
      body: { success: true, accounts: [account, { ...account, accountId: 'old', connectionActive: false }] },
    }),
  });
  vi.spyOn(window, 'open').mockReturnValue(null);
  await fillPages();

  await askMonzo();
  expect(element('OB_bankConnectionLimitSummary').textContent).toContain('1 pending connection');
  click('abortConnection');
  await vi.waitFor(() => expect(element('connectionStatus').textContent).toBe('Not now'));
  click('abortConnection');
  await vi.waitFor(() => expect(connectButton().textContent).toContain('Connect Account'));

  await askMonzo();
  BankEvents.latest.tell({ connectionId: 'bbbbbbbb-bbbb-4ccc-8ddd-eeeeeeeeeeee', status: 'connected' });
  BankEvents.latest.tell({ connectionId, status: 'pending' });
  expect(connectButton().textContent).toContain('Pending Approval');
  BankEvents.latest.tell({ connectionId, status: 'connected' });
  expect(connectButton().textContent).toContain('Connected');

  click('nextOnboardPage');
  click('nextOnboardPage');
  await vi.waitFor(() => expect(setUps()).toMatchObject([{ bankMappings: [{ accountId: 'acc-1', card: 'Monzo' }] }]));
});

test('a bank that was asked while its picker was closed is asked for nothing any more', async () => {
  let answer = () => {};
  await openWizard({
    '/goCardless/institutions': () => ({ body: { success: true, institutions: [monzo] } }),
    '/goCardless/createRequisition': async () => {
      await new Promise<void>((resolve) => (answer = resolve));
      return { body: { status: 'pending', connectionId, link: 'https://api.lumeto.localhost/consent' } };
    },
  });
  await fillPages();
  connectButton().click();
  await vi.waitFor(() =>
    expect([element('OB_bankPickerPopup').ariaHidden, element('OB_bankInstitution').disabled]).toEqual(['false', false]),
  );
  choose('OB_bankInstitution', monzo.value);
  click('OB_openBankingConnect');
  await vi.waitFor(() => expect(sent.at(-1)!.path).toBe('/goCardless/createRequisition'));
  click('OB_closeBankPicker');
  answer();
  await vi.waitFor(() => expect(sent.find(({ path }) => path === '/goCardless/cancel')?.body).toMatchObject({ connectionId }));
  expect(element('bankConnectionPopup').ariaHidden).not.toBe('false');
});

test('a wizard that was closed midway goes on with its answers, and with what the bank has said meanwhile', async () => {
  const banks: Record<string, { connectionId: string; bank: string }[]> = {
    connected: [],
    pending: [{ connectionId, bank: monzo.value }],
    attention: [],
  };
  const answers: Answers = {
    '/goCardless/institutions': () => ({ body: { success: true, institutions: [monzo] } }),
    '/goCardless/createRequisition': () => ({ body: { status: 'pending', connectionId, link: 'https://api.lumeto.localhost/consent' } }),
    '/goCardless/getBanks': () => ({ body: { success: true, ...banks } }),
    '/goCardless/revoke': (body) => {
      banks.connected = banks.connected.filter((bank) => bank.connectionId !== body.connectionId);
      return { body: { success: true, resourceVersions: { banks: 2 } } };
    },
  };
  const reopen = async () => {
    document.querySelector('on-boarding-container')!.remove();
    UserState.CARDS.DEBIT = [];
    await openWizard(answers);
  };
  vi.spyOn(window, 'open').mockReturnValue(null);
  await openWizard({ ...answers, '/goCardless/getBanks': () => ({ body: { success: false } }) });
  await fillPages();
  await askMonzo();

  await reopen();
  expect([page(), element('OB_baseline').value, UserState.CARDS.DEBIT]).toEqual(['4', '1,000', ['Monzo']]);
  await vi.waitFor(() => expect(element('bankConnectionPopup').ariaHidden).toBe('false'));

  Object.assign(banks, { connected: banks.pending, pending: [] });
  ApiClient.adoptResourceVersions({ banks: 1 });
  await reopen();
  await vi.waitFor(() => expect(connectButton().textContent).toContain('Connected'));
  document.querySelector<HTMLElement>('.OB_cardRowDelete')!.click();
  await vi.waitFor(() => expect(element('OB_bankConnectionLimitSummary').textContent).toContain('0 of 5 banks connected'));
});

test('Next adds the account that was only typed, or says what it lacks; one Enter more finishes nothing', async () => {
  await openWizard();
  click('nextOnboardPage');
  element('OB_region').focus();
  await userEvent.keyboard('{Enter}uk{Enter}');
  click('nextOnboardPage');
  await userEvent.fill(element('OB_baseline'), '850,20');
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(element('OB_bankName'), 'monzo');
  click('nextOnboardPage');
  expect([page(), messages()]).toEqual(['4', ['Choose whether it is a credit or a debit account.']]);
  choose('OB_typeOfCard', 'DEBIT');
  element('nextOnboardPage').focus();
  await userEvent.keyboard('{Enter}{Enter}');
  expect([page(), setUps()]).toEqual(['5', []]);
  click('nextOnboardPage');
  const setUp = { region: 'United Kingdom', baseline: '850.20', cards: { DEBIT: ['Monzo'] } };
  await vi.waitFor(() => expect(setUps()).toMatchObject([setUp]));
});

test('two clicks turn one page and do not finish the set-up', async () => {
  await openWizard();
  await fillPages();
  for (const detail of [1, 2]) element('nextOnboardPage').dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  expect([page(), setUps()]).toEqual(['5', []]);
});
