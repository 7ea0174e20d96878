import type { SelectOption } from '#core/elements/inputTools';
import { incomeCategories } from '#core/state/spendingBuckets';
import { UserState } from '#core/state/userState';

export type ManualEntryMode = 'spending' | 'income' | 'creditRepay' | 'restEasy' | 'loanRepay';

interface EntryMode {
  /** Text of the button that adds the entry. */
  add: string;
  /** The fields that it has beside amount and date. */
  fields: readonly string[];
  /** What the merchant's field asks for. */
  merchant?: string;
  /** For whoever starts to type. */
  firstField: 'merchantInput' | 'inputAmount';
  categories?: () => SelectOption[];
  cards?: () => SelectOption[];
  /** What these two choices are called, for whoever can't see them. */
  choiceNames?: { category: string; cardType: string };
  amountPlaceholder?: string;
  /** What to do with an amount below zero. */
  noMinus?: string;
}

const options = (texts: readonly string[]): SelectOption[] => texts.map((text) => ({ text }));
/** Shows in place of a choice, and isn't offered. */
export const prompt = (text: string): SelectOption => ({
  text,
  value: '',
  disabled: true,
  selected: true,
  dataAttributes: { remove: true },
});

export const entryModes: Record<ManualEntryMode, EntryMode> = {
  spending: {
    add: 'Add Spending',
    fields: ['merchantField', 'categoryField', 'regionField', 'cardField', 'sinkingFundField', 'dpaField', 'descriptionField'],
    merchant: 'Merchant',
    firstField: 'merchantInput',
    categories: () => [prompt('Select Category'), ...options(UserState.CATEGORIES.SPENDING)],
    cards: () => [prompt('Card'), ...options(UserState.CARDS.ALL)],
    noMinus: 'Enter it without a minus, and a refund as Income.',
  },
  income: {
    add: 'Add Income',
    fields: ['merchantField', 'categoryField', 'regionField'],
    merchant: 'Source',
    firstField: 'merchantInput',
    categories: () => [prompt('Select Category'), ...options(incomeCategories())],
  },
  creditRepay: {
    add: 'Repay Credit',
    fields: ['cardField', 'creditOutstandingContainer', 'addCreditCashAdvance'],
    firstField: 'inputAmount',
    cards: () => options(UserState.CARDS.CREDIT),
  },
  restEasy: {
    add: 'Add Rava Devi',
    fields: ['categoryField', 'cardField'],
    firstField: 'inputAmount',
    categories: () => [prompt('Movement'), ...options(['Interest', 'Emergency Fund'])],
    cards: () => [prompt('Flow'), ...options(['Deposit', 'Withdraw'])],
    choiceNames: { category: 'Movement', cardType: 'Flow' },
  },
  loanRepay: {
    add: 'Add Loan Payment',
    fields: ['loanField', 'loanOverpaymentField'],
    firstField: 'inputAmount',
    amountPlaceholder: 'Regular Repayment (Optional)',
  },
};

export const fieldsOfSomeModes = [...new Set([...Object.values(entryModes).flatMap(({ fields }) => fields), 'loanBreakdownField'])];

export function isEntryMode(mode: unknown): mode is ManualEntryMode {
  return typeof mode === 'string' && Object.hasOwn(entryModes, mode);
}
