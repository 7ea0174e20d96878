import type { LedgerEntry, RestEasyMovement, SubscriptionFlag, TrackedSubscription } from '#domain/ledger/entry';
import type { CardBalance } from '#domain/ledger/replies';
import type { LoanRepayment } from '#domain/ledger/replies';
import type { LoanRecord } from '#domain/loans';
import { fromPence, toPence } from '#domain/money';
import type { PortfolioHolding, PortfolioSummary } from '#domain/portfolio';
import type { FinancialSummary } from '#domain/summary';
import { emptyLoans } from './emptyLoans';
import { emptyFilterOptions } from './filterOptions';

type StoreRecord = Record<string, unknown>;

export function twelveZeros(): number[] {
  return Array.from({ length: 12 }, () => 0);
}

/** By fund name. */
const sinkingFund = {
  /** In the order shown; funds made since the last reading come behind them. */
  NAMES: [] as string[],
  GOALS: {} as Record<string, number>,
  DEPOSITS: {} as Record<string, number>,
  COLOUR: {} as Record<string, string>,
  get TOTAL_DEPOSITS(): number {
    return fromPence(Object.values(this.DEPOSITS).reduce((total, deposit) => total + toPence(Number(deposit) || 0), 0));
  },
  STATS: undefined as StoreRecord | undefined,
};

/**
 * The ledger and the figures that follow from it. The panels that own a group fill it from their replies and
 * change it ahead of the server when the user edits. Writers announce their changes on the event bus.
 */
export const FinancialState = {
  TRANSACTION: {
    /** Newest first. */
    LIST: [] as LedgerEntry[],
    FILTER_OPTIONS: emptyFilterOptions(),
    SUBSCRIPTION_DETAILS: {} as Record<string, TrackedSubscription>,
    SUBSCRIPTION_FLAGS: {} as Record<string, SubscriptionFlag>,
  },
  /** The years that hold ledger data. */
  YEARS: [String(new Date().getFullYear())],
  /** Monthly totals are positioned from January of this year on. */
  get BASE_YEAR(): number {
    const years = this.YEARS.map(Number).filter((year) => Number.isInteger(year) && year > 0);
    return years.length > 0 ? Math.min(...years) : new Date().getFullYear();
  },
  /** The month in which the ledger opens, unless it is this one. */
  OPENS_IN: null as { month: number; year: number } | null,
  TOTALS: { FIXED: 0, SPENT: 0 },
  SPENDING: { TOTAL: 0, MONTHLY_TOTALS: twelveZeros() },
  INCOME: { TOTAL: 0, BASELINE: 0, MONTHLY_TOTALS: twelveZeros() },
  CREDIT: {
    TOTAL: 0,
    REPAID: 0,
    ENTRY: [] as LedgerEntry[],
    CARD_BALANCES: [] as CardBalance[],
    MONTHLY_TOTALS: twelveZeros(),
  },
  REST_EASY: {
    ENTRY: [] as RestEasyMovement[],
    PRINCIPAL: 0,
    TOTALS: {} as { emergency?: number; interest?: number; reserve?: number },
    INTEREST: twelveZeros(),
  },
  get SINKING_FUND() {
    return sinkingFund;
  },
  /** Takes a copy's parts, since a copy has the total of its moment and would keep it for ever. */
  set SINKING_FUND({ NAMES, GOALS, DEPOSITS, COLOUR, STATS }: typeof sinkingFund) {
    Object.assign(sinkingFund, { NAMES, GOALS, DEPOSITS, COLOUR, STATS });
  },
  LOANS: {
    LIST: [] as LoanRecord[],
    ACTIVE: [] as LoanRecord[],
    ARCHIVED: [] as LoanRecord[],
    COMPUTED: emptyLoans.computed,
    METRICS: emptyLoans.metrics,
    PORTFOLIO_VIEW: 'active' as 'active' | 'archived',
    REPAYMENTS: [] as LoanRepayment[],
    REPAID: 0,
    BALANCE: 0,
  },
  INVESTMENT: {
    SUMMARY: {} as Partial<PortfolioSummary>,
    PORTFOLIO: [] as PortfolioHolding[],
  },
  MERCHANT_LIST: [] as unknown[],
  SERVER_NET_WORTH: null as number | null,
  SERVER_NET_WORTH_DELTA: null as number | null,
  SERVER_DISPOSABLE: null as number | null,
  SERVER_ASSETS: null as number | null,
  SERVER_LIABILITIES: null as number | null,
  SERVER_MAIN_CONFIRMATION_REQUIRED: false,
  get DISPOSABLE(): number {
    return this.SERVER_DISPOSABLE ?? 0;
  },
};

type SummaryFields = { [Field in keyof Omit<FinancialSummary, 'breakdown'>]?: FinancialSummary[Field] | null } & {
  breakdown?: { assets?: number | null; liabilities?: number | null } | null;
};

/** Takes over the server's figures; one that is missing becomes null. */
export function applyFinancialSummary(summary: SummaryFields = {}): void {
  FinancialState.SERVER_NET_WORTH = summary.netWorth ?? null;
  FinancialState.SERVER_DISPOSABLE = summary.disposable ?? null;
  FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED = summary.mainConfirmationRequired === true;
  FinancialState.SERVER_NET_WORTH_DELTA = summary.netWorthDelta ?? null;
  FinancialState.SERVER_ASSETS = summary.breakdown?.assets ?? null;
  FinancialState.SERVER_LIABILITIES = summary.breakdown?.liabilities ?? null;
}
