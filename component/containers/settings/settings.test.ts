import { afterEach, expect, test, vi } from 'vitest';
import { chooseAppearance, currentAppearance } from '#core/appearance/appearance';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { fillCards, fillConfig } from '#core/state/storeFill';
import { noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { reloadWorkspace } from './reloadWorkspace';
import { ReviewTab } from './review/reviewTab';
import type { SettingsPanel } from './settingsTab';
import { answers, choose, config, element, isSaveShown, names, openSettings, openTab, save, sent, type } from './testing/openSettings';

vi.mock('./reloadWorkspace', () => ({ reloadWorkspace: vi.fn(async () => {}) }));

openSettings();
afterEach(() => vi.mocked(reloadWorkspace).mockClear());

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

  answers.set('/insert/card', { success: false, message: 'Keep at least one debit card.' });
  await save();
  expect(reloadWorkspace).not.toHaveBeenCalled();
  expect(sent.map(({ path, body }) => [path, body.feature_flag ?? body.cards])).toEqual([
    ['/insert/config', { interface: expect.objectContaining({ Loans: false }) }],
    ['/insert/card', { DEBIT: ['Monzo'], CREDIT: ['Amex', 'Visa'] }],
  ]);
  expect(document.querySelector('[data-refusal="cards"]')!.textContent).toBe('Keep at least one debit card.');
  expect(element('financeCreditCardList').checkVisibility()).toBe(true);

  answers.delete('/insert/card');
  noteApplied(['cards'], {});
  sent.length = 0;
  await save();
  expect(sent.map(({ path }) => path)).toEqual(['/insert/card']);
  expect(reloadWorkspace).toHaveBeenCalledOnce();
});

test.each([
  ['a switch', () => element('toggleLoans').click()],
  ['a card that was typed, but not added', () => type('bankNameInput', 'Starling')],
  ['a category that was typed, but not added', () => type('categoryNameInput', 'Pets')],
])('%s is asked about before it is discarded, and only once, also when a tour starts afterwards', async (_name, edit) => {
  edit();
  expect(isSaveShown()).toBe(true);
  element('closeSettingsSideBar').click();
  await vi.waitFor(() => expect(element('settingsUnsavedChangesPopup').ariaHidden).toBe('false'));
  element('discardSettingsChanges').click();
  await vi.waitFor(() => expect(isSaveShown()).toBe(false));
  // The browser fills in passwords also where nobody looks.
  element('settingsAccountCurrentPassword').value = 'secret';
  expect(await EventBus.emitAsync('Workspace:LeaveWork', { endsPage: true })).toEqual([true]);
});

test('half a review is there again after the workspace has started anew', async () => {
  const isRead = () => vi.waitFor(() => expect(element('reviewBody').disabled).toBe(false));
  answers.set('/api/reviews/mine', { success: true, review: { title: 'Calm', body: 'I like it', rating: 4 } });
  await openTab('review');
  await isRead();
  type('reviewBody', 'I like it, but');
  await startAnew(() => {
    element('reviewBody').disabled = true;
    new ReviewTab({ service: new LumetoService() } as SettingsPanel).onShow();
    return isRead();
  });
  expect([element('reviewTitle').value, element('reviewBody').value]).toEqual(['Calm', 'I like it, but']);
});

test('edits stay while somebody else changes the settings', () => {
  element('toggleLoans').click();
  fillConfig({ ...config, interface: { Loans: true, Budgets: true }, catIncome: ['Salary', 'Gift'] });
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  expect([element('toggleLoans').checked, element('toggleBudgets').checked, isSaveShown()]).toEqual([false, true, true]);
  expect(names('incomeCategoryList')).toEqual(['Salary', 'Gift']);
});

test('a switch can still be saved after an appearance was chosen', () => {
  fillConfig({ ...config, deskAppearance: 'light' });
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  element('toggleLoans').click();
  expect(isSaveShown()).toBe(true);
});

test('an appearance whose answer was lost is what the settings say, once they are read anew', async () => {
  const appearance = () => [currentAppearance().preference, element('appearanceStatus').textContent];
  const follow = (deskAppearance: 'dark' | 'light') => {
    fillConfig({ ...config, deskAppearance });
    EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  };
  answers.set('/insert/config', () => {
    throw new Error('The answer is lost.');
  });
  element('appearanceLight').click();
  await vi.waitFor(() => expect(appearance()).toEqual(['dark', expect.stringContaining('No answer came.')]));
  follow('light');
  await vi.waitFor(() => expect(appearance()).toEqual(['light', '']));
  follow('dark');
  expect(appearance(), 'what another device chooses waits for the next start').toEqual(['light', '']);
  await chooseAppearance('dark');
});

test('another currency waits until nobody is typing', async () => {
  element('closeSettingsSideBar').click();
  const form = document.body.appendChild(document.createElement('textarea'));
  const region = UserState.REGION;
  UserState.REGION = 'Germany';
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  await new Promise((resolve) => setTimeout(resolve, 1100));
  expect(reloadWorkspace).not.toHaveBeenCalled();
  form.remove();
  await vi.waitFor(() => expect(reloadWorkspace).toHaveBeenCalledOnce());
  UserState.REGION = region;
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

test('whoever is sent to choose the card of an account finds its settings open, and what they have typed in the review is sent along', async () => {
  const account = { accountId: 'a1', institutionId: 'MONZO', institutionName: 'Monzo', connectionActive: true, configuredCard: null };
  answers.set('/api/bank-sync/status', { success: true, accounts: [account] });
  const unsubscribe = EventBus.subscribe('BankSync:SettingChosen', (change) => void (change.inHand = ['r1']));
  await EventBus.emitAsync('LinkedBank:OpenSettingsConnection');
  await EventBus.emitAsync('BankSync:ChooseCard', 'a1');
  const card = document.activeElement as HTMLElementTagNameMap['custom-select'];
  expect([card.ariaLabel, card.closest('[inert]')]).toEqual(['Lumeto card of Monzo account', null]);
  card.selectValue('Monzo');
  await vi.waitFor(() =>
    expect(sent).toContainEqual({ path: '/api/bank-sync/accounts/a1', body: { configuredCard: 'Monzo', inHand: ['r1'] } }),
  );
  unsubscribe();
});
