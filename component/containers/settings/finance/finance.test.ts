import { expect, test, vi } from 'vitest';
import { FinancialState } from '#core/state/financialState';
import { answers, choose, element, names, openSettings, save, sent, type, warnings } from '../testing/openSettings';

vi.mock('../reloadWorkspace', () => ({ reloadWorkspace: async () => {} }));

openSettings();

test('cards keep to their rules: one debit card at least, one name once, and no debt lost unseen', async () => {
  const remove = (name: string) => document.querySelector<HTMLElement>(`.deleteFinanceCard[data-name="${name}"]`)!.click();
  remove('Monzo');
  expect([names('financeDebitCardList'), warnings.at(-1)!.title]).toEqual([['Monzo'], 'Debit Card Required']);
  choose('typeOfCardAdded', 'DEBIT');
  type('bankNameInput', 'AMEX');
  element('addBankAccount').click();
  expect(warnings.at(-1)!.title).toBe('Card Already Exists');

  answers.set('/api/credit/balances', { success: true, cardBalances: [{ name: 'Amex', amount: 408.58, rawAmount: 408.58 }] });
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

test('nothing bought with a debit card turns into debt unasked when it becomes a credit card', async () => {
  const row = { date: '01/12/2026', name: 'Tesco', category: 'Groceries', card: 'Monzo' } as const;
  FinancialState.TRANSACTION.LIST = [
    { ...row, ledger: 'Spending', amount: 120.5 },
    { ...row, ledger: 'CreditRepay', amount: 20.25 },
    { ...row, ledger: 'Spending', amount: 7, card: 'Amex' },
  ];
  const add = (kind: string, name: string) => {
    choose('typeOfCardAdded', kind);
    type('bankNameInput', name);
    element('addBankAccount').click();
  };
  add('DEBIT', 'Starling');
  document.querySelector<HTMLElement>('.deleteFinanceCard[data-name="Monzo"]')!.click();
  add('CREDIT', 'Monzo');
  for (const [answer, isSent] of [
    ['settingsQuestionNo', false],
    ['settingsQuestionYes', true],
  ] as const) {
    element('saveSettings').click();
    await vi.waitFor(() => expect(element('settingsQuestionPopup').ariaHidden).not.toBe('true'));
    expect(element('settingsQuestionTitle').textContent).toBe('Owe £100.25 on Monzo?');
    element(answer).click();
    await vi.waitFor(() => expect(element('saveSettings').ariaBusy).toBeNull());
    expect(sent.some(({ path }) => path === '/insert/card')).toBe(isSent);
  }
});
