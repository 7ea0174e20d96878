import { changeLedger } from '#core/ledger/changeLedger';
import type { BankReviewRow } from '#domain/bankRecords';
import { detailUpdates } from '../records/detailChanges';
import { acknowledge, changeSource, idOf, type DecisionContext } from './decisionContext';

/** Changes the ledger row of a record whose match is still to be decided. */
export async function saveDetails(context: DecisionContext, row: BankReviewRow, control: HTMLElement): Promise<void> {
  const { lumetoService, activity, choices, feedback } = context;
  const id = idOf(row);
  const updates = detailUpdates(row, choices);
  const { ledgerLink } = row.lumetoBankTransaction;
  if (!updates || !ledgerLink) return;
  if (Object.keys(updates).length === 0) return feedback.guide(id, 'No detail changes to save.');
  if (Object.values(updates).includes('')) return feedback.guide(id, 'Complete the changed fields before saving.');
  if (!feedback.begin(id, 'Saving details…', control)) return;

  let message = '';
  const reply = await changeLedger({
    alsoChanges: ['bankSync'],
    reads: ['transactions', 'sinkingFunds'],
    source: changeSource,
    send: () => lumetoService.ask('POST /insert/edit', { body: { id: ledgerLink.id, tag: ledgerLink.type, updates } }),
    warn: (refused) => (message = refused.message ?? ''),
  });
  if (!reply.success) return feedback.guide(id, message || 'The details could not be saved. Try again.');

  acknowledge(reply);
  await feedback.succeed(id);
  choices.forget(id);
  choices.open(row);
  const isRead = await activity.refresh({ rejectOnError: true }).then(
    () => true,
    () => false,
  );
  const current = activity.find(id);
  if (current) choices.renew(current);
  if (isRead) feedback.finish(id, 'Details saved. The matching decision is unchanged.');
  else feedback.guide(id, 'Details saved. Use Retry to refresh Bank Activity before continuing.');
}
