import type { CreditAction } from '../ledger/entry';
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

/** Everything that changes rows of the ledger. */
export const ledgerChanges = {
  'POST /insert/spending': { isComing: true },
  'POST /insert/income': { isComing: true },
  'POST /insert/credit': { isComing: true },
  'POST /insert/restEasy': { isComing: true },

  'POST /insert/edit': { isComing: true },
  'POST /api/transaction/bulk': { isComing: true },

  'POST /delete/spending': { body: form<DeletedPayment>() },
  'POST /delete/income': { body: form<DeletedPayment>() },
  'POST /delete/credit': { body: form<DeletedCreditMovement>() },
  'POST /delete/restEasy': { body: form<DeletedReserveMovement>() },
} satisfies RouteTable;
