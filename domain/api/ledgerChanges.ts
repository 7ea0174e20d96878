import type { BulkRequest } from '../ledger/bulk';
import type { CreditAction, LedgerKind } from '../ledger/entry';
import type { StoredRows } from '../ledger/replies';
import { form, type RouteTable } from './route';

/** A row as the page shows it: a row without an id is looked up by the rest. Amounts are texts. */
interface ShownRow {
  amount: string;
  name: string;
  category: string;
  date: string;
  region: string;
  card?: string;
  year?: number;
}

interface DeletedPayment extends ShownRow {
  db_id: number | null;
  is_dpa: boolean;
}

interface DeletedCreditMovement extends Pick<ShownRow, 'amount' | 'date' | 'year'> {
  id?: number;
  card: string;
  action: CreditAction;
}

interface DeletedReserveMovement extends Pick<ShownRow, 'amount' | 'date' | 'name' | 'year'> {
  id?: number;
}

/** A row that somebody typed. */
export interface NewRow {
  /** Names this one entry: sent again after a lost answer it gets the first answer, not a second row. */
  entryKey?: string;
  /** Since it was typed. It may be days until there is a connection, and the user's bank may have told of the payment by then. */
  waitedMs?: number;
  amount: number;
  date: string;
}

interface NewPayment extends NewRow {
  name: string;
  category: string;
  region: string;
  year: number;
}

interface NewSpending extends NewPayment {
  card: string;
  /** The months that the cost is spread over; "0" when it isn't. */
  isDpa: string;
  description: string;
  sinkingFund: string | null;
}

/** The fields that a row's editor can change. */
export interface RowUpdates {
  amount?: number | string;
  date?: string;
  name?: string;
  category?: string;
  region?: string;
  description?: string | null;
  card?: string;
  sinkingFund?: string | null;
  action?: CreditAction;
  loanId?: number;
  overpaymentAmount?: number;
  inOpening?: 'holds';
}

/** Everything that changes rows of the ledger; `loans.ts` has what concerns loans alone. */
export const ledgerChanges = {
  'POST /insert/spending': { body: form<NewSpending>(), answers: form<StoredRows>() },
  /** The card is a credit card that money came back onto. */
  'POST /insert/income': { body: form<NewPayment & { card?: string }>(), answers: form<StoredRows>() },
  'POST /insert/credit': {
    body: form<NewRow & { card: string; action: CreditAction | 'amount_owed'; year: string }>(),
    answers: form<StoredRows>(),
  },
  /** Negative for a withdrawal. */
  'POST /insert/restEasy': { body: form<NewRow & { name: string; year: number }>(), answers: form<StoredRows>() },

  /** `updates` holds what was changed and nothing else. */
  'POST /insert/edit': { body: form<{ id: number; tag: LedgerKind; updates: RowUpdates }>(), answers: form<StoredRows>() },
  /** All of the rows or none. */
  'POST /api/transaction/bulk': { body: form<BulkRequest>() },

  'POST /delete/spending': { body: form<DeletedPayment>() },
  'POST /delete/income': { body: form<DeletedPayment>() },
  'POST /delete/credit': { body: form<DeletedCreditMovement>() },
  'POST /delete/restEasy': { body: form<DeletedReserveMovement>() },
} satisfies RouteTable;
