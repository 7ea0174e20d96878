import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import { lostReply, type OrLost } from '#core/service/lostAnswer';
import { sendChange } from '#core/state/fresh';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankDecision } from '#domain/bankReview';
import type { ApiReply } from '#domain/reply';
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
  title: string;
  failure: string;
}

const words: Record<Resolution, Words> = {
  restore: {
    pending: 'Restoring…',
    complete: 'Restored.',
    title: 'Transaction Not Restored',
    failure: 'This transaction could not be restored.',
  },
  ignore: {
    pending: 'Ignoring…',
    complete: 'Ignored.',
    title: 'Transaction Not Ignored',
    failure: 'This transaction could not be ignored.',
  },
  keep: {
    pending: 'Keeping ledger entry…',
    complete: 'Kept in ledger.',
    title: 'Transaction Not Kept',
    failure: 'This transaction could not be kept in the ledger.',
  },
  remove: {
    pending: 'Removing from ledger…',
    complete: 'Removed from ledger.',
    title: 'Transaction Not Removed',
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
  const { pending, complete } = words[resolution];
  const meta = row.lumetoBankTransaction;
  if (!confirmSource(context, row) || !feedback.begin(idOf(row), pending, control)) return;
  const ask = () => send(context, resolution, row, { expectedMatcherToken: choices.token(row) });

  let refusal: OrLost<ApiReply> = { success: false };
  const reply =
    resolution === 'remove'
      ? await changeLedger({
          alsoChanges: ['bankSync'],
          reads: meta.ledgerLink?.type === 'LoanRepay' ? ['loans', 'transactions'] : ['merchantMap', 'sinkingFunds', 'transactions'],
          source: changeSource,
          send: ask,
          warn: (refused) => (refusal = refused),
        })
      : await sendChange(['bankSync'], ask).catch(() => lostReply);
  if (!reply?.success) return failDecision(context, row, words[resolution], { ...refusal, ...reply });

  acknowledge(reply);
  await feedback.succeed(idOf(row));
  await settleRecord(context, row, reply, complete);
}

function sayWhatElseLeft(count: number): void {
  const [others, them] = count === 1 ? ['One more payment has', 'it'] : [`${count} more payments have`, 'them'];
  const message = `${others} left your ledger, as the brokerage counts ${them} too. Recent Changes lists ${them}.`;
  EventBus.emit('Notification:Show', { eyebrow: 'Bank Activity', title: 'Nothing counts twice', message, tone: 'info' });
}

const notTransferred = { title: 'Transfer Not Confirmed', failure: 'The brokerage transfer could not be confirmed.' };

/** The payment went to a brokerage account, or came from there, and counts once that tells of it. */
export async function confirmTransfer(context: DecisionContext, row: BankReviewRow, control: HTMLElement): Promise<void> {
  const { lumetoService, choices, feedback } = context;
  const id = idOf(row);
  const brokerageAccountId = choices.valuesOf(row).brokerage;
  if (!brokerageAccountId) return feedback.guide(id, 'Select the brokerage account that represents this payment.');
  if (!confirmSource(context, row) || !feedback.begin(id, 'Confirming brokerage transfer…', control)) return;
  const rememberMapping = choices.isRemembering(row);
  const request = {
    bankImportId: id,
    brokerageAccountId,
    expectedMatcherToken: choices.token(row),
    rememberMapping,
    inHand: choices.inHand(row),
  };
  const reply = await sendChange(['bankSync'], () => lumetoService.confirmBankBrokerageTransfer(request)).catch(() => lostReply);
  if (!reply?.success) return failDecision(context, row, notTransferred, reply);

  acknowledge(reply);
  await feedback.succeed(id);
  sayIfNotRemembered(rememberMapping, reply.mapping);
  await settleRecord(context, row, reply, 'Left to the brokerage account.');
  if (reply.left) sayWhatElseLeft(reply.left);
}
