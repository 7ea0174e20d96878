import { getCreditActionLabels, normaliseCreditAction } from '#core/ledger/creditActions';
import { rebuildMerchantIcons } from '#core/ledger/merchantIconMap';
import { getDatePart } from '#core/dates';
import { EventBus } from '#core/eventBus';
import { isTruthyText } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import type { BodyOf } from '#domain/api/contract';
import { isBaselineIncome, type LedgerEntry, type RowKind } from '#domain/ledger/entry';
import { fromPence, toPence } from '#domain/money';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';
import { recountLedgerTotals } from '#core/ledger/ledgerTotals';
import {
  acknowledgeLedgerMutation,
  confirmFinancialSummary,
  emitLocalLedgerChange,
  reconcileLedgerMutation,
  runLedgerMutation,
  showTransactionWarning,
} from './ledgerMutations';
import { applyEntriesSummary, applyRestEasySummary } from '#core/ledger/localFigures';
import { restoreRemovedEntries, takeEntries, type RemovedEntry } from './removedEntries';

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

/**
 * Deletes ledger rows: at once on the page, then on the server. A refusal or a
 * lost connection puts back exactly what was taken.
 */
export class LedgerDeletion {
  constructor(private readonly lumetoService: LumetoService) {}

  async deleteTransaction({ dataset }: HTMLElement): Outcome {
    const row = readRow(dataset);
    if (isBaselineIncome({ ...row, ledger: row.flow as RowKind })) return undefined;
    if (row.flow === 'LoanRepay') return this.deleteLoanPayment(row);
    if (row.flow === 'RestEasy') return this.deleteRestEasyMovement(row);
    if (row.flow === 'CreditRepay') return this.deleteCreditMovement(row, dataset.credit_action);

    const ledger = row.flow.toLowerCase() === 'income' ? 'Income' : 'Spending';
    const isSpread = isTruthyText(dataset.is_dpa);
    const { id, card, ...shown } = row;
    // The brokerage would only send it again.
    if (FinancialState.TRANSACTION.LIST.some((entry) => entry.brokerage && entry.ledger === ledger && entry.id === id)) return undefined;
    const matches = isSpread ? (entry: LedgerEntry) => entry.dpa?.parentId === id : isRow(row, ['name', 'category', 'region', 'card']);
    const removed = takeEntries(
      FinancialState.TRANSACTION.LIST,
      (entry) => entry.ledger === ledger && !entry.brokerage && matches(entry),
      isSpread,
    );
    const { amount, name, category, date, region } = shown;
    const body = { db_id: id, is_dpa: isSpread, amount, name, category, date, region, year: getDatePart(date, 2) };
    const withCard = ledger === 'Spending' && card ? { ...body, card } : body;
    const kind = ledger === 'Income' ? 'income' : 'spending';
    return this.#deleteEntries(removed, withCard, kind, {
      title: `Deleted ${kind}: ${name}`,
      amount: fromPence(removed.reduce((sum, { entry }) => sum + toPence(entry.amount), 0)) || Number(amount),
      details: [
        isSpread && 'Spread cost',
        ledger === 'Income' ? category : card,
        dataset.sinkingFund && `Sinking fund: ${dataset.sinkingFund}`,
        date,
      ],
    });
  }

  async deleteCreditMovement(row: DeletedRow, creditAction?: string): Outcome {
    const action = normaliseCreditAction(creditAction);
    const { id, amount, date, name: card } = row;
    const isMovement = isRow(row, ['name']);
    const removed = takeEntries(
      FinancialState.TRANSACTION.LIST,
      (entry) => entry.ledger === 'CreditRepay' && normaliseCreditAction(entry.action) === action && isMovement(entry),
    );
    const body = { ...(id && { id }), amount, card, action, date, year: getDatePart(date, 2) };
    const title = `Deleted ${getCreditActionLabels(action).title}: ${card}`;
    return this.#deleteEntries(removed, body, 'credit', { title, amount: Number(amount), details: [card, date] });
  }

  async deleteRestEasyMovement(row: DeletedRow): Outcome {
    const { id, amount, date, name } = row;
    const list = FinancialState.REST_EASY.ENTRY;
    const isMovement = isRow(row, ['name']);
    const removed = takeEntries(list, (entry) => isMovement({ ...entry, id: entry.id ?? entry.rowId }));
    const apply = (direction: 1 | -1): void => {
      for (const { entry } of removed) applyRestEasySummary(entry.amount, name, direction);
      emitLocalLedgerChange({ isRestEasy: true });
    };
    if (removed.length > 0) apply(-1);

    const body = { ...(id && { id }), amount, date, name, year: getDatePart(date, 2) };
    const reply = await runLedgerMutation(() => this.lumetoService.delete(body, 'restEasy'));
    if (!reply.success) {
      if (removed.length > 0 && FinancialState.REST_EASY.ENTRY === list) {
        restoreRemovedEntries(list, removed);
        apply(1);
      }
      reconcileLedgerMutation(['restEasy']);
      return reply;
    }
    acknowledgeLedgerMutation(reply, ['restEasy']);
    record({ title: `Deleted Rava Devi: ${name}`, amount: Number(amount), details: [name, date] });
    EventBus.emit('RestEasy:Change');
    EventBus.emit('Financial:TotalsUpdated');
    EventBus.emit('Financial:SpendingList', { refreshRestEasy: true });
    void confirmFinancialSummary(this.lumetoService);
    return reply;
  }

  /** What is left of a loan is worked out by the server alone, so the row stays until it has agreed. */
  async deleteLoanPayment({ id, amount, date, name }: DeletedRow): Outcome {
    if (!id) {
      showTransactionWarning('Delete Failed', 'The loan payment could not be identified.');
      return undefined;
    }
    const reply = await runLedgerMutation(() => this.lumetoService.delete({ repaymentId: id }, 'loan/repayments'));
    if (!reply.success) {
      showTransactionWarning('Delete Failed', reply.message || 'The loan payment was not deleted.');
      reconcileLedgerMutation(['transactions', 'loans']);
      return reply;
    }
    const resources = ['bankSync', 'loans', 'transactions'];
    EventBus.emit('Realtime:HydrateRequested', {
      resources,
      resourceVersions: reply.resourceVersions ?? null,
      source: 'loan_repayment_delete',
    });
    record({ title: `Deleted loan payment: ${name || 'Loan'}`, amount: Math.abs(Number(amount)), details: [date] });
    EventBus.emit('Financial:TotalsUpdated');
    return reply;
  }

  async #deleteEntries<Kind extends 'income' | 'spending' | 'credit'>(
    removed: RemovedEntry<LedgerEntry>[],
    body: BodyOf<`POST /delete/${Kind}`>,
    kind: Kind,
    change: Change,
  ): Outcome {
    const list = FinancialState.TRANSACTION.LIST;
    const entries = removed.map(({ entry }) => entry);
    const announce = (direction: 1 | -1): void => {
      applyEntriesSummary(entries, direction);
      recountLedgerTotals();
      EventBus.emit('Transaction:SyncCreditPage');
      emitLocalLedgerChange();
    };
    if (entries.length > 0) announce(-1);

    const reply = await runLedgerMutation(() => this.lumetoService.delete(body, kind));
    // A list that was fetched meanwhile may come from before the change or after it.
    const isSameList = FinancialState.TRANSACTION.LIST === list;
    if (!reply.success) {
      if (isSameList && entries.length > 0) {
        restoreRemovedEntries(list, removed);
        announce(1);
      }
      reconcileLedgerMutation();
      return reply;
    }
    acknowledgeLedgerMutation(reply, isSameList ? ['transactions'] : []);
    if (!isSameList) refetch(['transactions']);
    record(change);
    EventBus.emit('Transaction:SyncCreditPage');
    rebuildMerchantIcons();
    EventBus.emit('Financial:TotalsUpdated');
    EventBus.emit('Financial:SpendingList');
    void confirmFinancialSummary(this.lumetoService);
    return reply;
  }
}

function refetch(resources: ResourceName[]): void {
  EventBus.emit('Realtime:HydrateRequested', { resources, source: 'ledger_mutation' });
}

interface Change {
  title: string;
  amount: number;
  details: (string | false | undefined)[];
}

function record({ title, amount, details }: Change): void {
  EventBus.emit('RecentChanges:Record', { title, amount, meta: details.filter(Boolean).join(' - ') });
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
