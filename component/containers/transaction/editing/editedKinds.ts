import type { SelectOption } from '#core/elements/inputTools';
import { regionOptions } from '#core/regionOptions';
import { FinancialState } from '#core/state/financialState';
import { incomeCategories } from '#core/state/spendingBuckets';
import { UserState } from '#core/state/userState';
import {
  BROKERAGE_INCOME,
  isAmountOwed,
  isBaselineIncome,
  isRefund,
  movementOf,
  titleOfMovement,
  type LedgerEntry,
} from '#domain/ledger/entry';
import { loanPaymentParts } from '#domain/ledger/filters';
import { isLinkedToBank } from '../rows/loanPaymentRowTemplates';
import type { EditField } from './editTemplates';

export const NONE = 'none';

interface EditedKind {
  fields: (entry: LedgerEntry) => EditField[];
  /** How the recent changes name it. */
  title: (entry: LedgerEntry) => string;
}

const options = (names: readonly string[]): SelectOption[] => names.map((text) => ({ text }));

/** The row's own value is always on offer: it may have left the settings since. */
function choice(name: EditField['name'], label: string, own: string, offered: readonly SelectOption[]): EditField {
  const known = offered.find(({ text }) => text.trim().toLowerCase() === own.trim().toLowerCase());
  const all = known || !own ? offered : [{ text: own }, ...offered];
  return { name, label, type: 'choice', value: known?.text ?? own, options: all };
}

const amount = (entry: LedgerEntry): EditField => ({ name: 'amount', label: 'Amount', type: 'money', value: entry.amount });
const date = (entry: LedgerEntry): EditField => ({ name: 'date', label: 'Date', type: 'date', value: entry.date });
const merchant = (entry: LedgerEntry): EditField => ({ name: 'name', label: 'Name', type: 'text', value: entry.name });
const region = ({ region: own = '' }: LedgerEntry) => choice('region', 'Region', own, regionOptions());
const description = ({ description: text }: LedgerEntry): EditField => ({
  name: 'description',
  label: 'Description',
  type: 'longText',
  value: text ?? '',
  isOptional: true,
});

function fund({ sinkingFund: own }: LedgerEntry): EditField {
  const names = Object.keys(FinancialState.SINKING_FUND.GOALS)
    .filter((name) => name.trim() !== '')
    .sort((first, second) => first.localeCompare(second));
  const field = choice('sinkingFund', 'Sinking Fund', own ?? '', options(names));
  return { ...field, value: field.value || NONE, options: [{ text: 'No Sinking Fund', value: NONE }, ...field.options!] };
}

/** Only money back may have come onto a credit card. */
function paidInto(entry: LedgerEntry): EditField[] {
  const { card = '' } = entry;
  const { CREDIT } = UserState.CARDS;
  if (!card && !(isRefund(entry) && CREDIT.length > 0)) return [];
  const field = choice('card', 'Paid Into', card, options(CREDIT));
  return [{ ...field, value: field.value || NONE, options: [{ text: 'Main Account', value: NONE }, ...field.options!] }];
}

function spendingFields(entry: LedgerEntry): EditField[] {
  const { brokerage, category, card = '' } = entry;
  if (brokerage) {
    const movement: EditField = { name: 'category', label: 'Category', type: 'fixed', value: movementOf(brokerage, category) };
    return [movement, date(entry), description(entry)];
  }
  return [
    merchant(entry),
    amount(entry),
    choice('category', 'Category', category, options(UserState.CATEGORIES.SPENDING)),
    choice('card', 'Card', card, options(UserState.CARDS.ALL)),
    region(entry),
    fund(entry),
    date(entry),
    description(entry),
  ];
}

function incomeFields(entry: LedgerEntry): EditField[] {
  // Whoever corrects it days later would else enter what they have by then, and what was paid since would count twice.
  if (isBaselineIncome(entry))
    return [
      { ...amount(entry), isSigned: true },
      { name: 'date', label: 'What You Had On', type: 'fixed', value: entry.date },
    ];
  if (entry.brokerage) return [choice('category', 'Category', entry.category, options(BROKERAGE_INCOME)), date(entry)];
  const category = choice('category', 'Category', entry.category, options(incomeCategories()));
  return [merchant(entry), amount(entry), category, ...paidInto(entry), region(entry), date(entry)];
}

/** A bank's payment keeps its total and its day: only its loan and its parts are for the user to say. */
function loanFields(entry: LedgerEntry): EditField[] {
  const { scheduled, overpayment } = loanPaymentParts(entry);
  // The others come once the server has told of them.
  const own = String(entry.loanId ?? '');
  const loan: EditField = {
    name: 'loanId',
    label: 'Loan',
    type: 'choice',
    value: own,
    options: own ? [{ text: entry.name, value: own }] : [],
  };
  const part: EditField = { name: 'overpaymentAmount', label: 'Overpayment', type: 'money', value: overpayment, isOptional: true };
  if (isLinkedToBank(entry)) return [loan, part, { ...date(entry), type: 'fixed' }];
  return [{ ...amount(entry), value: scheduled, isOptional: true }, loan, part, date(entry)];
}

/** What can be changed of each kind of row. Movements of the reserve are deleted and entered again. */
export const editedKinds: Partial<Record<LedgerEntry['ledger'], EditedKind>> = {
  Spending: { fields: spendingFields, title: () => 'spending' },
  Income: { fields: incomeFields, title: () => 'income' },
  CreditRepay: {
    fields: (entry) => [
      { ...amount(entry), isSigned: isAmountOwed(entry) },
      choice('card', 'Card', entry.card || entry.name, options(UserState.CARDS.CREDIT)),
      date(entry),
    ],
    title: titleOfMovement,
  },
  LoanRepay: { fields: loanFields, title: () => 'loan payment' },
};
