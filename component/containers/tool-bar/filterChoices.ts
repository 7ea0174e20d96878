import { Calendar, monthNames } from '#core/constants';
import { FinancialState } from '#core/state/financialState';
import { yearFromSuffix, yearShortcutKeys } from '#core/state/selections';
import { UserState } from '#core/state/userState';
import { CREDIT_MOVEMENT, describeSpendingIn, LOAN_MOVEMENT, NO_SINKING_FUND, REST_EASY, SINKING_FUND } from '#domain/ledger/filters';
import { ALL_MONTHS, ALL_YEARS, type FilterGroup } from '#domain/ledger/query';

export interface Choice {
  text: string;
  value: string;
  /** Stands for all, and so for no other. */
  isExclusive?: boolean;
  /** The keys that choose it, shown beside it. */
  shortcut?: string;
}

const choice = (text: string, value: string | number = text): Choice => ({ text, value: String(value) });
const names = (...lists: (readonly string[])[]): string[] => [...new Set(lists.flat().map((name) => name.trim()))].filter(Boolean);
const nameChoices = (list: string[]): Choice[] => list.map((name) => choice(name));
const byName = new Intl.Collator(undefined, { sensitivity: 'base' });

export const monthChoices: readonly Choice[] = [
  { ...choice('All Months', ALL_MONTHS), isExclusive: true, shortcut: 'mod+0' },
  ...monthNames.map((name, index) => ({ ...choice(name, index + 1), shortcut: `mod+${index + 1}` })),
];

/** Empty for a year whose last digits mean a month, or a later year. */
function getYearShortcut(year: number): string {
  const suffix = String(year).slice(-2);
  return yearShortcutKeys().includes(suffix) && yearFromSuffix(suffix) === year ? `mod+${suffix}` : '';
}

/** The ledger's years, those in view, and always this one: on its first day the ledger has nothing of it. */
export function yearChoices(inView: readonly number[]): Choice[] {
  const years = new Set([Calendar.THIS_YEAR, ...inView, ...FinancialState.YEARS.map(Number)]);
  const newestFirst = [...years].filter((year) => Number.isInteger(year) && year !== ALL_YEARS).sort((first, second) => second - first);
  return [
    { ...choice('All Years', ALL_YEARS), isExclusive: true, shortcut: 'mod+00' },
    ...newestFirst.map((year) => ({ ...choice(String(year)), shortcut: getYearShortcut(year) })),
  ];
}

export function loanChoice(id: number, name: unknown): Choice {
  return choice(`${name || 'Loan'} · #${id}`, `${LOAN_MOVEMENT}loan:${id}`);
}

export function yearlyChoices(tokens: readonly string[]): Choice[] {
  return tokens.flatMap((token) => {
    const text = describeSpendingIn(token);
    return text ? choice(text, token) : [];
  });
}

/** What each group of filters has to choose from. */
export function groupChoices(): Record<FilterGroup, Choice[]> {
  const { CATEGORIES, CARDS, REGION } = UserState;
  const { Spending, Income, CreditRepay } = FinancialState.TRANSACTION.FILTER_OPTIONS;
  const loans = FinancialState.LOANS.LIST.filter(({ id }) => Number.isInteger(Number(id)));
  const funds = names(Object.keys(FinancialState.SINKING_FUND.GOALS)).sort(byName.compare);
  return {
    spending: [choice('All Spending', 'allSpending'), ...nameChoices(names(CATEGORIES.SPENDING, Spending.categories))],
    income: [choice('All Income', 'allIncome'), ...nameChoices(names(CATEGORIES.INCOME))],
    creditMovements: [
      choice('Credit Movements', `${CREDIT_MOVEMENT}all`),
      choice('Credit Repayments', `${CREDIT_MOVEMENT}repayment`),
      choice('Credit Advances', `${CREDIT_MOVEMENT}cash_advance`),
    ],
    loanMovements: [
      choice('All Loan Payments', `${LOAN_MOVEMENT}all`),
      choice('Regular Repayments', `${LOAN_MOVEMENT}scheduled`),
      choice('Overpayments', `${LOAN_MOVEMENT}overpayment`),
      ...loans.map(({ id, name }) => loanChoice(Number(id), name)),
    ],
    restEasy: [
      choice('Rava Devi Movements', `${REST_EASY}all`),
      choice('Interest Added', `${REST_EASY}interest`),
      choice('Emergency Added', `${REST_EASY}emergency_added`),
      choice('Emergency Withdrawn', `${REST_EASY}emergency_withdrawn`),
    ],
    cardTypes: [choice('Credit Cards', 'Credit'), choice('Debit Cards', 'Debit')],
    cards: nameChoices(names(CARDS.ALL, Spending.cards, CreditRepay.cards)),
    sinkingFunds: [choice('No Sinking Fund', NO_SINKING_FUND), ...funds.map((name) => choice(name, SINKING_FUND + name))],
    regions: nameChoices(names([REGION ?? ''], Spending.regions, Income.regions).sort(byName.compare)),
  };
}
