import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankImportRequest, BankImportResult, MappingOutcome } from '#domain/bankReview';
import type { ResourceName } from '#domain/resources';
import { canImport } from '../markup/actionButtons';
import {
  acknowledge,
  changeSource,
  confirmSource,
  failDecision,
  idOf,
  settleRecord,
  type Decided,
  type DecisionContext,
} from './decisionContext';
import { buildImportRequest, checkChoices } from './importRequest';

function changedBy(row: BankReviewRow, { ledger, sinkingFund }: BankImportRequest): ResourceName[] {
  const { ledgerLink } = row.lumetoBankTransaction;
  const kinds = [ledger, ledgerLink?.type];
  const names: ResourceName[] = ['transactions'];
  if (kinds.some((kind) => kind && kind !== 'LoanRepay')) names.push('merchantMap');
  if (kinds.includes('LoanRepay')) names.push('loans');
  if (sinkingFund || ledgerLink?.type === 'Spending') names.push('sinkingFunds');
  return names;
}

type ImportReply = Decided & Partial<Omit<BankImportResult, 'code'>>;

function describe({ reclassifiedExisting, updatedExisting, alreadyImported }: ImportReply, { ledger }: BankImportRequest): string {
  if (reclassifiedExisting) return 'Transaction updated.';
  if (updatedExisting) return ledger === 'LoanRepay' ? 'Payment updated.' : 'Transaction updated.';
  return alreadyImported ? 'Already imported.' : 'Imported.';
}

/** The decision itself stands. */
export function sayIfNotRemembered(isWanted: boolean, mapping: MappingOutcome | undefined): void {
  if (!isWanted || mapping?.saved) return;
  const message = mapping?.message || 'The payment was imported, but future matching was not saved.';
  EventBus.emit('Notification:Show', { eyebrow: 'Bank Activity', title: 'Future matching not saved', message, tone: 'warning' });
}

const refused = { title: 'Transaction Not Imported', failure: 'This transaction could not be imported.' };

/** Makes a ledger row of a record, or changes the one it has, as the user chose. */
export async function importRecord(context: DecisionContext, row: BankReviewRow, control: HTMLElement): Promise<void> {
  const { lumetoService, activity, choices, feedback } = context;
  const id = idOf(row);
  if (!canImport(row.lumetoBankTransaction) || !checkChoices(row, choices.valuesOf(row)) || !confirmSource(context, row)) return;
  const request = buildImportRequest(row, choices);
  if (!feedback.begin(id, 'Importing…', control)) return;

  let refusal: ImportReply = { success: false };
  const reply: ImportReply = await changeLedger({
    alsoChanges: ['bankSync'],
    reads: changedBy(row, request),
    source: changeSource,
    send: () => lumetoService.importBankSyncTransaction({ bankImportId: id, ...request }),
    warn: (answer) => (refusal = answer),
  });
  if (refusal.reviewRequired || refusal.code === 'BANK_IMPORT_RECONCILIATION_REQUIRED') {
    await activity.refresh();
    const current = activity.find(id);
    if (current) choices.renew(current);
    feedback.guide(id, 'Review this settlement or possible duplicate before importing.');
    return;
  }
  if (!reply.success) return failDecision(context, row, refused, refusal);

  acknowledge(reply);
  await feedback.succeed(id);
  if (reply.alreadyImported) {
    const message = `${row.lumetoBankTransaction.classification.merchant || 'This payment'} was in your ledger already, so your choices here were not used. You can change it there.`;
    EventBus.emit('Notification:Show', { eyebrow: 'Bank Activity', title: 'Already In Your Ledger', message, tone: 'warning' });
  } else sayIfNotRemembered(request.rememberMapping, reply.mapping);
  await settleRecord(context, row, reply, describe(reply, request));
}
