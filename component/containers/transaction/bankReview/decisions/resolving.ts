import { changeLedger } from '#core/ledger/changeLedger';
import { sendChange } from '#core/state/fresh';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankDecision } from '#domain/bankReview';
import { sayIfNotRemembered } from './importing';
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

export type Resolution = 'restore' | 'ignore' | 'keep' | 'remove';

interface Words {
  pending: string;
  complete: string;
  failure: string;
}

const words: Record<Resolution, Words> = {
  restore: { pending: 'Restoring…', complete: 'Restored.', failure: 'This transaction could not be restored.' },
  ignore: { pending: 'Ignoring…', complete: 'Ignored.', failure: 'This transaction could not be ignored.' },
  keep: {
    pending: 'Keeping ledger entry…',
    complete: 'Kept in ledger.',
    failure: 'This transaction could not be kept in the ledger.',
  },
  remove: {
    pending: 'Removing from ledger…',
    complete: 'Removed from ledger.',
    failure: 'This transaction could not be removed from the ledger.',
  },
};

function send({ lumetoService }: DecisionContext, resolution: Resolution, row: BankReviewRow, decision: BankDecision): Promise<Decided> {
  const request = { bankImportId: idOf(row), ...decision };
  if (resolution === 'restore') return lumetoService.restoreBankSyncTransaction(request);
  if (resolution === 'ignore') return lumetoService.ignoreBankSyncTransaction(request);
  if (resolution === 'keep') return lumetoService.keepBankSyncTransaction(request);
  return lumetoService.removeBankSyncTransaction(request);
}

/** Decides about a record without making a ledger row of it. */
export async function resolveRecord(
  context: DecisionContext,
  row: BankReviewRow,
  resolution: Resolution,
  control: HTMLElement,
): Promise<void> {
  const { choices, feedback } = context;
  const { pending, complete, failure } = words[resolution];
  const meta = row.lumetoBankTransaction;
  if (!confirmSource(context, row) || !feedback.begin(idOf(row), pending, control)) return;
  const ask = () => send(context, resolution, row, { expectedMatcherToken: choices.token(row) });

  let message = '';
  const reply =
    resolution === 'remove'
      ? await changeLedger({
          alsoChanges: ['bankSync'],
          reads: meta.ledgerLink?.type === 'LoanRepay' ? ['loans', 'transactions'] : ['merchantMap', 'sinkingFunds', 'transactions'],
          source: changeSource,
          send: ask,
          warn: (refused) => (message = refused.message ?? ''),
        })
      : await sendChange(['bankSync'], ask).catch(() => null);
  if (!reply?.success) return failDecision(context, row, reply?.message || message || failure);

  acknowledge(reply);
  await feedback.succeed(idOf(row));
  await settleRecord(context, row, reply, complete);
}

/** The payment went to a brokerage account that counts it already. */
export async function confirmTransfer(context: DecisionContext, row: BankReviewRow, control: HTMLElement): Promise<void> {
  const { lumetoService, choices, feedback } = context;
  const id = idOf(row);
  const brokerageAccountId = choices.valuesOf(row).brokerage;
  if (!brokerageAccountId) return feedback.guide(id, 'Select the brokerage account that represents this payment.');
  if (!confirmSource(context, row) || !feedback.begin(id, 'Confirming brokerage transfer…', control)) return;
  const rememberMapping = choices.isRemembering(row);
  const request = { bankImportId: id, brokerageAccountId, expectedMatcherToken: choices.token(row), rememberMapping };
  const reply = await sendChange(['bankSync'], () => lumetoService.confirmBankBrokerageTransfer(request)).catch(() => null);
  if (!reply?.success) return failDecision(context, row, reply?.message || 'The brokerage transfer could not be confirmed.');

  acknowledge(reply);
  await feedback.succeed(id);
  sayIfNotRemembered(rememberMapping, reply.mapping);
  await settleRecord(context, row, reply, 'Left to the brokerage account.');
}
