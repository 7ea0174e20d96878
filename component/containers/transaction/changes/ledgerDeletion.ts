import { getDatePart } from '#core/dates';
import { changeLedger } from '#core/ledger/changeLedger';
import { normaliseCreditAction } from '#core/ledger/creditActions';
import { isTruthyText } from '#core/markup';
import { UNCONFIRMED, type OrLost } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { isBaselineIncome, titleOfMovement, type LedgerEntry, type RowKind } from '#domain/ledger/entry';
import { fromPence, toPence } from '#domain/money';
import type { ApiReply } from '#domain/reply';
import { showTransactionWarning } from '#core/ledger/transactionWarning';

/** What a row's Delete button says of its row. */
interface DeletedRow {
  id: number | null;
  amount: string;
  date: string;
  name: string;
  category: string;
  card: string;
  region: string;
  flow: string;
}

type Outcome = Promise<ApiReply | undefined>;

const failed = 'Delete Failed';

/** Several may be under way: the person has to know which one is in the ledger again. */
const warnOf =
  (name: string) =>
  ({ message, isLost }: OrLost<ApiReply>): void =>
    showTransactionWarning(isLost ? UNCONFIRMED : failed, `${name}: ${message || 'The transaction was not deleted.'}`);

/** Deletes ledger rows: at once on the page, then on the server. */
export class LedgerDeletion {
  /** What has been asked of the server: a second press of the same button says nothing new. */
  readonly #asked = new Set<string>();
  readonly #kinds: Record<RowKind, (row: DeletedRow, dataset: DOMStringMap) => Outcome> = {
    Spending: (row, dataset) => this.#deletePayment('Spending', row, dataset),
    Income: (row, dataset) => this.#deletePayment('Income', row, dataset),
    CreditRepay: (row, dataset) => this.deleteCreditMovement(row, dataset.credit_action),
    LoanRepay: (row) => this.deleteLoanPayment(row),
    RestEasy: (row) => this.deleteRestEasyMovement(row),
  };

  constructor(private readonly lumetoService: LumetoService) {}

  async deleteTransaction({ dataset }: HTMLElement): Outcome {
    const row = readRow(dataset);
    const { flow, id } = row;
    const key = `${flow}:${id}`;
    if (!Object.hasOwn(this.#kinds, flow) || (id && this.#asked.has(key))) return undefined;
    this.#asked.add(key);
    const reply = await this.#kinds[flow as RowKind](row, dataset);
    if (!reply?.success) this.#asked.delete(key);
    return reply;
  }

  async #deletePayment(ledger: 'Spending' | 'Income', row: DeletedRow, dataset: DOMStringMap): Outcome {
    const isSpread = isTruthyText(dataset.is_dpa);
    const { id, card, flow: _flow, ...shown } = row;
    const isSame = isSpread ? (entry: LedgerEntry) => entry.dpa?.parentId === id : isRow(row, ['name', 'category', 'region', 'card']);
    const found = FinancialState.TRANSACTION.LIST.filter((entry) => entry.ledger === ledger && isSame(entry));
    const take = isSpread ? found : found.slice(0, 1);
    // The opening balance can only be changed, and the brokerage would send its rows again.
    if (isBaselineIncome({ ...row, ledger }) || take.some((entry) => entry.brokerage)) return undefined;

    const { name, category, date } = shown;
    const body = { db_id: id, is_dpa: isSpread, ...shown, year: getDatePart(date, 2) };
    const withCard = ledger === 'Spending' && card ? { ...body, card } : body;
    const kind = ledger === 'Income' ? 'income' : 'spending';
    return changeLedger({
      take,
      send: () => this.lumetoService.delete(withCard, kind),
      warn: warnOf(name),
      record: {
        title: `Deleted ${kind}: ${name}`,
        amount: fromPence(take.reduce((sum, { amount }) => sum + toPence(amount), 0)) || Number(row.amount),
        details: [
          isSpread && 'Spread cost',
          ledger === 'Income' ? category : card,
          dataset.sinkingFund && `Sinking fund: ${dataset.sinkingFund}`,
          date,
        ],
      },
    });
  }

  async deleteCreditMovement(row: DeletedRow, creditAction?: string): Outcome {
    const action = normaliseCreditAction(creditAction);
    const { id, amount, date, name: card } = row;
    const isMovement = isRow(row, ['name']);
    const movement = FinancialState.TRANSACTION.LIST.find(
      (entry) => entry.ledger === 'CreditRepay' && normaliseCreditAction(entry.action) === action && isMovement(entry),
    );
    const title = titleOfMovement(movement ?? { ledger: 'CreditRepay', category: '', action });
    const body = { ...(id && { id }), amount, card, action, date, year: getDatePart(date, 2) };
    return changeLedger({
      take: movement ? [movement] : [],
      send: () => this.lumetoService.delete(body, 'credit'),
      warn: warnOf(card),
      record: { title: `Deleted ${title}: ${card}`, amount: Number(amount), details: [card, date] },
    });
  }

  async deleteRestEasyMovement(row: DeletedRow): Outcome {
    const { id, amount, date, name } = row;
    const isMovement = isRow(row, ['name']);
    const movement = FinancialState.REST_EASY.ENTRY.find((entry) => isMovement({ ...entry, id: entry.id ?? entry.rowId }));
    const body = { ...(id && { id }), amount, date, name, year: getDatePart(date, 2) };
    return changeLedger({
      in: 'restEasy',
      take: movement ? [movement] : [],
      send: () => this.lumetoService.delete(body, 'restEasy'),
      warn: warnOf(name),
      record: { title: `Deleted Rava Devi: ${name}`, amount: Number(amount), details: [name, date] },
    });
  }

  /** What is left of a loan is worked out by the server alone, so the row stays until it has agreed. */
  async deleteLoanPayment({ id, amount, date, name }: DeletedRow): Outcome {
    if (!id) {
      showTransactionWarning(failed, 'The loan payment could not be identified.');
      return undefined;
    }
    return changeLedger({
      reads: ['bankSync', 'loans', 'transactions'],
      source: 'loan_repayment_delete',
      send: () => this.lumetoService.delete({ repaymentId: id }, 'loan/repayments'),
      warn: warnOf(name || 'Loan payment'),
      record: { title: `Deleted loan payment: ${name || 'Loan'}`, amount: Math.abs(Number(amount)), details: [date] },
    });
  }
}

function readRow(dataset: DOMStringMap): DeletedRow {
  const { amount = '', date = '', name = '', category = '', card = '', region = '', flow = '' } = dataset;
  const id = Number(dataset.db_id);
  return { id: Number.isInteger(id) && id > 0 ? id : null, amount, date, name, category, card, region, flow };
}

/** The id decides. Only a row that never learnt its id is known by what it shows. */
function isRow(row: DeletedRow, fields: readonly ('name' | 'category' | 'region' | 'card')[]): (entry: Partial<LedgerEntry>) => boolean {
  if (row.id) return (entry) => Number(entry.id) === row.id;
  return (entry) =>
    Number(entry.amount) === Number(row.amount) && entry.date === row.date && fields.every((field) => (entry[field] ?? '') === row[field]);
}
