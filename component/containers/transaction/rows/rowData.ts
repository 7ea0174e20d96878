import { formatAmount } from '#core/amounts';
import { formatSignedMoney, html, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { BankImportBadge, BrokerageRecord, CreditAction, DpaAllocation, LedgerEntry } from '#domain/ledger/entry';

/** A row of the ledger list: its key names it in every attribute. */
export interface RowIdentity {
  index: string;
  /** The running number shown; the row key where none is known yet. */
  displayIndex?: number | string;
}

export type TransactionRow = LedgerEntry &
  RowIdentity & {
    isSpending: boolean;
    sinkingFundColour?: string;
  };

/** What the templates of a spending or income row know of it. */
export interface RowData {
  name: string;
  id?: number;
  amount: number;
  category: string;
  card?: string;
  date: string;
  region?: string;
  isSpending: boolean;
  index: string;
  sinkingFund?: string | null;
  description?: string | null;
  bankImport?: BankImportBadge;
  brokerage?: BrokerageRecord;
  optimistic?: boolean;
}

export type CreditRow = Partial<LedgerEntry> & RowIdentity & { name: string; amount: number; date: string; action?: CreditAction };

export type Allocation = Partial<DpaAllocation> | null | undefined;

export const nothing: Markup = html``;

export function money(amount: number): string {
  return `${UserState.CURRENCY}${formatAmount(amount)}`;
}

/** "+ £5.00" or "- £5.00", from the sign that the kind of movement has. */
export function movedMoney(sign: '+' | '-', amount: number): string {
  return `${sign} ${formatSignedMoney(amount)}`;
}

/** Text that isn't a number counts as nothing. */
export function numberOf(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}
