import { expect, test, vi } from 'vitest';
import { answers, choose, element, names, openSettings, save, sent, type, warnings } from '../testing/openSettings';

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
