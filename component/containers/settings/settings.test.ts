import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { forgetUser, leaveWorkspace } from '#containers/auth/signOut';
import { EventBus, type Remover } from '#core/eventBus';
import type { NotificationRequest } from '#core/notificationRequest';
import { FinancialState } from '#core/state/financialState';
import { fillCards, fillConfig } from '#core/state/storeFill';
import { forgetApplied, noteApplied } from '#core/state/storeVersions';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import { reloadWorkspace } from './reloadWorkspace';
import page from './settings.html?raw';
import { Settings } from './settings';

vi.mock('#containers/auth/signOut', () => ({ forgetUser: vi.fn(), leaveWorkspace: vi.fn(async () => {}) }));
vi.mock('./reloadWorkspace', () => ({ reloadWorkspace: vi.fn(async () => {}) }));

const config = {
  region: 'United Kingdom',
  interface: { Loans: true },
  notifications: {},
  spendingBuckets: { flexible: ['Groceries', 'Transport'], fixed: ['Rent', 'Subscription'], irregular: [] },
  catIncome: ['Salary'],
};
const account = { success: true, username: 'ada', email: 'ada@example.org' };

let settings: Settings;
let warnings: NotificationRequest[];
let unsubscribe: Remover;
/** What the server says to each path; anything else succeeds. */
let answers: Record<string, ServerAnswer['body']>;
let sent: { path: string; body: Record<string, unknown> }[];

const element = <E extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as E;
const isSaveShown = () => element('saveSettings').dataset.shown === 'true';
const names = (listId: string) => [...document.querySelectorAll(`#${listId} .userCatType`)].map((each) => each.textContent);

function type(id: string, text: string): void {
  element(id).value = text;
  element(id).dispatchEvent(new InputEvent('input', { bubbles: true }));
}

function choose(id: string, value: string): void {
  element<HTMLElementTagNameMap['custom-select']>(id).selectValue(value);
}

async function save(): Promise<void> {
  element('saveSettings').click();
  await vi.waitFor(() => expect(element('saveSettings').ariaBusy).toBeNull());
}

beforeEach(async () => {
  answers = { '/account': account };
  sent = [];
  warnings = [];
  answerRequests((path, { method, body }) => {
    if (method === 'POST') sent.push({ path, body: JSON.parse(body ?? '{}') });
    return { body: answers[path] ?? { success: true } };
  });
  fillConfig(structuredClone(config));
  fillCards({ DEBIT: ['Monzo'], CREDIT: ['Amex'] });
  noteApplied(['config', 'cards'], {});
  FinancialState.TRANSACTION.LIST = [
    { ledger: 'Spending', category: 'groceries', card: 'Monzo', sinkingFund: 'Holiday' },
    { ledger: 'Income', category: 'Salary' },
  ] as LedgerEntry[];
  unsubscribe = EventBus.subscribe('Notification:Show', (request) => warnings.push(request));
  document.body.innerHTML = page;
  settings = new Settings(document.body);
  settings.onInit();
  await settings.openTab('account');
  await vi.waitFor(() => expect(element('settingsAccountEmail').value).toBe('ada@example.org'));
});

afterEach(() => {
  settings.onDestroy();
  unsubscribe();
  removeHost();
  forgetApplied();
  FinancialState.TRANSACTION.LIST = [];
  vi.mocked(reloadWorkspace).mockClear();
});

test('save sends what was edited, and what the server refuses stays unsaved beside its reason', async () => {
  expect(isSaveShown()).toBe(false);
  element('toggleLoans').click();
  element('toggleLoans').click();
  expect(isSaveShown()).toBe(false);
  element('toggleLoans').click();
  choose('typeOfCardAdded', 'CREDIT');
  type('bankNameInput', ' Visa ');
  element('addBankAccount').click();
  expect(isSaveShown()).toBe(true);

  answers['/insert/card'] = { success: false, message: 'Keep at least one debit card.' };
  await save();
  expect(reloadWorkspace).not.toHaveBeenCalled();
  expect(sent.map(({ path, body }) => [path, body.feature_flag ?? body.cards])).toEqual([
    ['/insert/config', { interface: expect.objectContaining({ Loans: false }) }],
    ['/insert/card', { DEBIT: ['Monzo'], CREDIT: ['Amex', 'Visa'] }],
  ]);
  expect(document.querySelector('[data-refusal="cards"]')!.textContent).toBe('Keep at least one debit card.');
  expect(element('financeCreditCardList').checkVisibility()).toBe(true);

  delete answers['/insert/card'];
  noteApplied(['cards'], {});
  sent = [];
  await save();
  expect(sent.map(({ path }) => path)).toEqual(['/insert/card']);
  expect(reloadWorkspace).toHaveBeenCalledOnce();
});

test('edits stay while somebody else changes the settings', () => {
  element('toggleLoans').click();
  fillConfig({ ...config, interface: { Loans: true, Budgets: true }, catIncome: ['Salary', 'Gift'] });
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  expect([element('toggleLoans').checked, element('toggleBudgets').checked, isSaveShown()]).toEqual([false, true, true]);
  expect(names('incomeCategoryList')).toEqual(['Salary', 'Gift']);
});

test('a save says what its edits were made from, though the stores know more by then', async () => {
  choose('typeOfCardAdded', 'CREDIT');
  type('bankNameInput', 'Visa');
  element('addBankAccount').click();
  element('toggleLoans').click();
  fillCards({ DEBIT: ['Monzo', 'Chase'], CREDIT: ['Amex'] });
  fillConfig({ ...config, catIncome: ['Gift'] });
  await save();
  expect(sent.map(({ body }) => body)).toMatchObject([
    { feature_flag: { interface: { Loans: false } }, before: { interface: { Loans: true }, catIncome: ['Salary'] } },
    { cards: { DEBIT: ['Monzo'], CREDIT: ['Amex', 'Visa'] }, before: { DEBIT: ['Monzo'], CREDIT: ['Amex'] } },
  ]);
});

test('a new address has to be verified before anything can be saved', async () => {
  element('toggleLoans').click();
  type('settingsAccountEmail', 'new@example.org');
  expect([isSaveShown(), element('settingsAccountEmailHint').textContent]).toEqual([false, expect.stringContaining('Verify this address')]);

  answers['/account/email-verification'] = {
    success: true,
    email: 'new@example.org',
    emailVerified: false,
    requiresEmailVerification: true,
  };
  answers['/account/email-verification/verify'] = { success: false, message: 'That code is not correct.' };
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('false'));
  const paste = () => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', 'Code: 1-2 345.');
    element('settingsEmailVerificationDigit0').dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  };
  paste();
  await vi.waitFor(() => expect(element('settingsEmailVerificationStatus').textContent).toBe('That code is not correct.'));
  expect(sent.at(-1)!.body).toEqual({ email: 'new@example.org', code: '12345' });
  expect(element('settingsEmailVerificationDigit0').value).toBe('');

  answers['/account/email-verification/verify'] = { success: true, email: 'new@example.org' };
  paste();
  await vi.waitFor(() => expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('true'), 3000);
  expect(isSaveShown()).toBe(true);
  await save();
  expect(element('accountSettingsStatus').textContent).toBe('Enter your current password to change your email or password.');
  type('settingsAccountCurrentPassword', 'Countess1815');
  await save();
  expect(sent.find(({ path }) => path === '/account')!.body).toMatchObject({ email: 'new@example.org', newPassword: '' });
});

test('an address whose proof has run out can be verified again', async () => {
  answers['/account/email-verification'] = { success: true, email: 'new@example.org', emailVerified: true };
  answers['/account'] = { success: false, message: 'Verify this email address before saving account changes.' };
  type('settingsAccountEmail', 'new@example.org');
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(isSaveShown()).toBe(true));
  type('settingsAccountCurrentPassword', 'Countess1815');
  await save();
  expect([element('settingsAccountVerifyEmail').disabled, element('settingsAccountEmail').value]).toEqual([false, 'new@example.org']);
});

test('nobody is asked about a new currency before everything can be saved', async () => {
  choose('selectRegionInput', 'Germany');
  type('settingsAccountUsername', 'ab');
  await save();
  expect(element('settingsQuestionPopup').ariaHidden).toBe('true');
  type('settingsAccountUsername', 'ada');
  element('saveSettings').click();
  await vi.waitFor(() => expect(element('settingsQuestionTitle').textContent).toContain('EUR'));
  element('settingsQuestionNo').click();
  await vi.waitFor(() => expect(element('saveSettings').ariaBusy).toBeNull());
  expect(sent).toEqual([]);
});

test.each([
  [{ Username: '' }, 'Name and email are required before saving account changes.'],
  [{ Username: 'ab' }, 'Name must be 3-30 characters'],
  [{ NewPassword: 'Newer1815', ConfirmPassword: 'Newer1815' }, 'Enter your current password'],
  [{ CurrentPassword: 'Countess1815' }, 'Complete the new password'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'newer1815', ConfirmPassword: 'newer1815' }, 'one uppercase letter'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'Newer1815', ConfirmPassword: 'Newer' }, 'must match'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'Countess1815', ConfirmPassword: 'Countess1815' }, 'different from your current'],
])('an account with %j is not sent', async (fields, message) => {
  for (const [field, text] of Object.entries(fields)) type(`settingsAccount${field}`, text);
  await save();
  expect(element('accountSettingsStatus').textContent).toContain(message);
  expect(sent).toEqual([]);
});

test('categories have names of their own, and one that is required', async () => {
  for (const [name, title] of [
    ['baseLINE', 'Category Reserved'],
    [' groceries', 'Category Already Exists'],
  ]) {
    type('categoryNameInput', name);
    element('addCategory').click();
    expect(warnings.at(-1)!.title).toBe(title);
  }
  choose('spendingBucketType', 'irregular');
  type('categoryNameInput', 'pet food');
  element('addCategory').click();
  expect(names('irregularCategoryList')).toEqual(['Pet Food']);
  document.querySelector<HTMLElement>('.deleteCategory[data-name="Subscription"]')!.click();
  document.querySelector<HTMLElement>('.deleteCategory[data-name="Rent"]')!.click();
  expect(names('fixedCategoryList')).toEqual(['Subscription']);
  expect(document.querySelector('.userCategory[data-name="Groceries"] .categoryUsageBadge')!.textContent).toBe('1');
});

test('a dragged category changes its bucket, and Escape puts it back', async () => {
  await settings.openTab('categories');
  const drag = (name: string, to: string) => {
    const card = document.querySelector(`.userCategory[data-name="${name}"]`)!;
    const [from, target] = [card.getBoundingClientRect(), element(to).getBoundingClientRect()];
    const fire = (type: string, on: EventTarget, { left, top }: DOMRect) =>
      on.dispatchEvent(new MouseEvent(type, { clientX: left + 5, clientY: top + 5, bubbles: true, cancelable: true }));
    fire('mousedown', card, from);
    fire('mousemove', document, target);
    return () => fire('mouseup', document, target);
  };
  drag('Groceries', 'fixedCategoryList');
  expect(names('fixedCategoryList')).toEqual(['Groceries', 'Rent', 'Subscription']);
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  expect([names('flexibleCategoryList'), isSaveShown()]).toEqual([['Groceries', 'Transport'], false]);
  drag('Groceries', 'fixedCategoryList')();
  expect([names('flexibleCategoryList'), names('fixedCategoryList'), isSaveShown()]).toEqual([
    ['Transport'],
    ['Groceries', 'Rent', 'Subscription'],
    true,
  ]);
});

test('cards keep to their rules: one debit card at least, one name once, and no debt lost unseen', async () => {
  const remove = (name: string) => document.querySelector<HTMLElement>(`.deleteFinanceCard[data-name="${name}"]`)!.click();
  remove('Monzo');
  expect([names('financeDebitCardList'), warnings.at(-1)!.title]).toEqual([['Monzo'], 'Debit Card Required']);
  choose('typeOfCardAdded', 'DEBIT');
  type('bankNameInput', 'AMEX');
  element('addBankAccount').click();
  expect(warnings.at(-1)!.title).toBe('Card Already Exists');

  answers['/api/credit/balances'] = { success: true, cardBalances: [{ name: 'Amex', amount: 408.58, rawAmount: 408.58 }] };
  remove('Amex');
  await vi.waitFor(() => expect(element('settingsQuestionText').textContent).toContain('£408.58'));
  element('settingsQuestionNo').click();
  await vi.waitFor(() => expect(element('settingsQuestionPopup').ariaHidden).toBe('true'));
  expect(names('financeCreditCardList')).toEqual(['Amex']);

  type('bankNameInput', 'Starling');
  element('addBankAccount').click();
  remove('Monzo');
  choose('typeOfCardAdded', 'CREDIT');
  type('bankNameInput', 'Monzo');
  element('addBankAccount').click();
  await save();
  expect([warnings.at(-1)!.title, sent]).toEqual(['Debit Card Required', []]);
});

test('a deletion that waits for a bank leaves nothing here at once, and only its receipt to ask with', async () => {
  answers['/account/delete'] = { success: false, message: 'The password is not correct.' };
  answers['/account/deletion-status'] = { success: false, message: 'Still being deleted.' };
  element('settingsDeleteAccount').click();
  type('settingsDeleteAccountPassword', 'Countess1815');
  type('settingsDeleteAccountConfirmInput', 'delete');
  expect(element('settingsDeleteAccountSubmit').disabled).toBe(true);
  type('settingsDeleteAccountConfirmInput', ' DELETE ');
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountStatus').textContent).toBe('The password is not correct.'));
  expect([element('settingsDeleteAccountPassword').value, vi.mocked(forgetUser).mock.calls.length]).toEqual(['Countess1815', 0]);

  answers['/account/delete'] = {
    success: true,
    accountDeletionPending: true,
    deletionReceiptToken: 'r1',
    message: 'A bank has yet to confirm.',
  };
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountSubmit').textContent).toBe('Check status'));
  expect(forgetUser).toHaveBeenCalledOnce();
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountStatus').textContent).toBe('Still being deleted.'));
  expect(sent.at(-1)!.body).toEqual({ deletionReceiptToken: 'r1' });
  element('settingsDeleteAccountCancel').click();
  expect(leaveWorkspace).toHaveBeenCalledOnce();
});
