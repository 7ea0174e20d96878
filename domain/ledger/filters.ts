import type { CardLists } from '../config';
import { normaliseCreditAction, type LedgerEntry } from './entry';
import { NO_FILTER, type FilterGroup, type FilterToken, type LedgerQuery } from './query';

export const CREDIT_MOVEMENT = 'creditMovement::';
export const LOAN_MOVEMENT = 'loanMovement::';
export const SINKING_FUND = 'sinkingFund::';
export const NO_SINKING_FUND = 'sinkingFund::__none';
export const REST_EASY = 'restEasy::';

/** A spending category in one year alone, as a budget has it that stands only there. */
export function spendingIn(year: number | string, category: string): FilterToken {
  return `spendingIn::${year}::${category}`;
}

function readSpendingIn(token: FilterToken): { year: string; category: string } | null {
  const [, year, category] = /^spendingIn::(\d{4})::(.+)$/.exec(token) ?? [];
  return category ? { year, category } : null;
}

/** Null for all other choices. */
export function describeSpendingIn(token: FilterToken): string | null {
  const wanted = readSpendingIn(token);
  return wanted && `${wanted.category} in ${wanted.year}`;
}

type Test = (entry: LedgerEntry) => boolean;

const never: Test = () => false;
const always: Test = () => true;

/** A selection as its tokens: "none" and blanks are no tokens. */
export function filterTokens(selection: LedgerQuery['filter']): FilterToken[] {
  const tokens = typeof selection === 'string' ? [selection] : (selection ?? []);
  return tokens.map((token) => String(token).trim()).filter((token) => token !== '' && token !== NO_FILTER);
}

/**
 * Mode `all` asks for one choice of every group; `any` for one choice at all. Either way a choice means what it does in
 * the group where it was made: a spending category never matches income of the same name.
 */
export function filterMatcher(query: Pick<LedgerQuery, 'filter' | 'filterMode' | 'filterGroups'>, cards: CardLists): Test {
  const groups = Object.entries(query.filterGroups ?? {}).filter(([, tokens]) => tokens.length > 0) as [FilterGroup, FilterToken[]][];
  const selection = filterTokens(query.filter);

  if (query.filterMode === 'all') {
    const demands =
      groups.length > 0
        ? groups.map(([group, tokens]) => (group === 'restEasy' ? always : groupTest(group, tokens, cards)))
        : selection.map((token) => tokenTest(token, cards));
    return (entry) => demands.every((demand) => demand(entry));
  }
  if (groups.length === 0 && selection.length === 0) return always;
  const grouped = new Set(groups.flatMap(([, tokens]) => tokens));
  const others = selection.filter((token) => !grouped.has(token));
  return anyOf([...groups.map(([group, tokens]) => groupTest(group, tokens, cards)), anyToken(others, cards)]);
}

/** Whether a row has one of a group's choices. Names are looked up together: a filter may hold every category there is. */
function groupTest(group: FilterGroup, tokens: FilterToken[], cards: CardLists): Test {
  const names = new Set<unknown>(tokens);
  switch (group) {
    case 'spending':
      return anyOf([
        (entry) => entry.ledger === 'Spending' && (names.has('allSpending') || names.has(entry.category)),
        ...tokens.flatMap((token) => yearlySpendingTest(token) ?? []),
      ]);
    case 'income':
      return (entry) => entry.ledger === 'Income' && (names.has('allIncome') || names.has(entry.category));
    case 'creditMovements':
      return anyOf(tokens.map(creditMovementTest));
    case 'loanMovements':
      return anyOf(tokens.map(loanMovementTest));
    case 'cardTypes':
      return anyOf(tokens.map((token) => cardTypeTest(token, cards) ?? never));
    case 'cards':
      return (entry) => names.has(entry.card);
    case 'regions':
      return (entry) => names.has(entry.region);
    case 'sinkingFunds':
      return anyOf(tokens.map(sinkingFundTest));
    case 'restEasy':
      return never;
  }
}

/** What a choice means by itself. */
function tokenTest(token: FilterToken, cards: CardLists): Test {
  return specialTest(token, cards) ?? ((entry) => entry.region === token || entry.category === token || entry.card === token);
}

function anyToken(tokens: FilterToken[], cards: CardLists): Test {
  const names = new Set<unknown>();
  const tests: Test[] = [];
  for (const token of tokens) {
    const test = specialTest(token, cards);
    if (test) tests.push(test);
    else names.add(token);
  }
  if (names.size > 0) tests.unshift((entry) => names.has(entry.category) || names.has(entry.card) || names.has(entry.region));
  return anyOf(tests);
}

function specialTest(token: FilterToken, cards: CardLists): Test | null {
  if (token === 'allSpending') return (entry) => entry.ledger === 'Spending';
  if (token === 'allIncome') return (entry) => entry.ledger === 'Income';
  if (token.startsWith(CREDIT_MOVEMENT)) return creditMovementTest(token);
  if (token.startsWith(LOAN_MOVEMENT)) return loanMovementTest(token);
  if (token.startsWith(SINKING_FUND)) return sinkingFundTest(token);
  return yearlySpendingTest(token) ?? cardTypeTest(token, cards);
}

function yearlySpendingTest(token: FilterToken): Test | null {
  const wanted = readSpendingIn(token);
  if (!wanted) return null;
  return ({ ledger, category, date }) => ledger === 'Spending' && category === wanted.category && date.endsWith(wanted.year);
}

function cardTypeTest(token: FilterToken, cards: CardLists): Test | null {
  if (token !== 'Credit' && token !== 'Debit') return null;
  const names = new Set<unknown>(token === 'Credit' ? cards.CREDIT : cards.DEBIT);
  return (entry) => names.has(entry.card);
}

function creditMovementTest(token: FilterToken): Test {
  if (!token.startsWith(CREDIT_MOVEMENT)) return never;
  const action = token.slice(CREDIT_MOVEMENT.length);
  return (entry) => entry.ledger === 'CreditRepay' && (action === 'all' || normaliseCreditAction(entry.action) === action);
}

function loanMovementTest(token: FilterToken): Test {
  if (!token.startsWith(LOAN_MOVEMENT)) return never;
  const kind = token.slice(LOAN_MOVEMENT.length);
  const loan = /^loan:(\d+)$/.exec(kind);
  if (loan) return (entry) => entry.ledger === 'LoanRepay' && Number(entry.loanId) === Number(loan[1]);
  if (kind === 'all') return (entry) => entry.ledger === 'LoanRepay';
  if (kind === 'scheduled') return (entry) => entry.ledger === 'LoanRepay' && loanPaymentParts(entry).scheduled > 0;
  if (kind === 'overpayment') return (entry) => entry.ledger === 'LoanRepay' && loanPaymentParts(entry).overpayment > 0;
  return never;
}

function sinkingFundTest(token: FilterToken): Test {
  if (token === NO_SINKING_FUND) return (entry) => !entry.sinkingFund;
  if (!token.startsWith(SINKING_FUND)) return never;
  const fund = token.slice(SINKING_FUND.length);
  return (entry) => entry.sinkingFund === fund;
}

/** How a loan payment divides; without a recorded scheduled part it is what the overpayment leaves. */
export function loanPaymentParts(entry: Pick<LedgerEntry, 'amount' | 'scheduledAmount' | 'overpaymentAmount'>): {
  total: number;
  scheduled: number;
  overpayment: number;
} {
  const total = Math.abs(Number(entry.amount)) || 0;
  const overpayment = Math.max(0, Number(entry.overpaymentAmount) || 0);
  const recorded = typeof entry.scheduledAmount === 'number' && Number.isFinite(entry.scheduledAmount) ? entry.scheduledAmount : null;
  const rest = Math.round((total - overpayment) * 100) / 100;
  return { total, overpayment, scheduled: Math.max(0, recorded ?? rest) };
}

function anyOf(tests: Test[]): Test {
  if (tests.length === 1) return tests[0];
  return (entry) => tests.some((test) => test(entry));
}
