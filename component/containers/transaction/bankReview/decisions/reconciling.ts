import { changeLedger } from '#core/ledger/changeLedger';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankReconcileRequest, BankReconcileResult, ReconcileAction } from '#domain/bankReview';
import type { ApiReply } from '#domain/reply';
import { detailUpdates } from '../records/detailChanges';
import { acknowledge, changeSource, idOf, showOutcome, type DecisionContext } from './decisionContext';

const conflict = 'The bank or ledger details changed. Refresh Bank Activity and review again.';

function isConflict({ code, message }: ApiReply): boolean {
  return message === conflict || (code === 'BANK_IMPORT_RECONCILIATION_CONFLICT' && !message);
}

/** Null when the chosen match is no longer offered. */
function buildRequest({ choices }: DecisionContext, row: BankReviewRow, { dataset }: HTMLElement): BankReconcileRequest | null {
  const { candidates, reviewToken } = row.lumetoBankTransaction.reconciliation!;
  const action = dataset.bank_reconcile_action as ReconcileAction;
  const request: BankReconcileRequest = { action, expectedReviewToken: reviewToken };
  if (action === 'date') request.confirmedDate = choices.valuesOf(row).confirmed_date;
  if (!dataset.bank_reconcile_candidate) return request;
  const candidate = candidates[Number(dataset.bank_reconcile_candidate)];
  if (!candidate) return null;
  const { bankImportId, ledgerType, ledgerId } = candidate;
  return { ...request, ...(bankImportId && { candidateBankImportId: bankImportId }), ledgerType, ledgerId };
}

async function showNewQuestion({ activity, feedback, choices }: DecisionContext, row: BankReviewRow): Promise<void> {
  const isRead = await activity.refresh({ rejectOnError: true }).then(
    () => true,
    () => false,
  );
  const current = activity.find(idOf(row));
  if (current) choices.renew(current);
  feedback.guide(
    idOf(row),
    isRead
      ? 'Bank Activity refreshed. Check the updated details before trying again.'
      : 'Bank Activity could not refresh. Use Retry to load the updated details.',
  );
}

/** Answers which payments are one and the same, or when one was made. */
export async function reconcileRecord(context: DecisionContext, row: BankReviewRow, button: HTMLElement): Promise<void> {
  const { lumetoService, choices, feedback } = context;
  const { reconciliation } = row.lumetoBankTransaction;
  const id = idOf(row);
  if (!reconciliation?.requiresAction) return;
  if (button.dataset.bank_reconcile_token !== reconciliation.reviewToken)
    return feedback.guide(id, 'Review changed. Check the updated details before trying again.');
  const action = button.dataset.bank_reconcile_action;
  if (action !== 'date' && Object.keys(detailUpdates(row, choices) ?? {}).length > 0)
    return feedback.guide(id, 'Save your detail changes or reset them before continuing with this review.');
  const request = buildRequest(context, row, button);
  if (!request || !feedback.begin(id, 'Saving review…', button)) return;

  let refusal: ApiReply = { success: false };
  const reply: ApiReply & Partial<Omit<BankReconcileResult, 'code'>> = await changeLedger({
    alsoChanges: ['bankSync'],
    reads: action === 'dismiss' ? [] : ['transactions', 'sinkingFunds', 'loans'],
    source: changeSource,
    send: () => lumetoService.reconcileBankSyncTransaction(id, request),
    warn: (refused) => (refusal = refused),
  });
  if (!reply.success) {
    if (isConflict(refusal)) return showNewQuestion(context, row);
    const message = refusal.message || 'The review could not be saved. Refresh and try again.';
    return feedback.fail(id, 'Review Not Saved', { ...refusal, message });
  }

  acknowledge(reply);
  await feedback.succeed(id);
  // After these two the record can still be added, with the details that were typed.
  const goesOn = action === 'separate' || action === 'date';
  if (!goesOn) choices.forget(id);
  feedback.finish(id, 'Review saved.');
  await showOutcome(context, row, reply);
}
