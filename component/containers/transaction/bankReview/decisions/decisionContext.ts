import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import type { BankReviewRow } from '#domain/bankRecords';
import type { ReviewUpdate } from '#domain/bankReview';
import type { ApiReply } from '#domain/reply';
import type { OrLost } from '#core/service/lostAnswer';
import type { BankActivity } from '../records/bankActivity';
import type { ReviewChoices } from '../records/reviewChoices';
import type { RowFeedback } from './rowFeedback';

/** What every decision about a record goes by. */
export interface DecisionContext {
  lumetoService: LumetoService;
  activity: BankActivity;
  choices: ReviewChoices;
  feedback: RowFeedback;
}

export type Decided = ApiReply & { reviewUpdate?: ReviewUpdate };

export const idOf = (row: BankReviewRow): string => row.lumetoBankTransaction.bankImportId;
export const changeSource = 'bank_sync_action';

/**
 * False when the bank has changed the record since the user began with it: the first click says so, the second one acts.
 */
export function confirmSource({ choices, feedback }: DecisionContext, row: BankReviewRow): boolean {
  if (!choices.isOutdated(row)) return true;
  choices.renew(row);
  const source = row.lumetoBankTransaction.mapping.when || 'No reusable bank identity available.';
  feedback.guide(
    idOf(row),
    `Bank details changed. Current source: ${source} Check your choices, then click the action again to apply them.`,
  );
  return false;
}

/** The server may have refused because it knows the record better than the page does. */
export async function failDecision(
  context: DecisionContext,
  row: BankReviewRow,
  { title, failure }: { title: string; failure: string },
  refusal: OrLost<ApiReply>,
): Promise<void> {
  const { activity, feedback } = context;
  feedback.fail(idOf(row), title, { ...refusal, message: refusal.message || failure });
  await activity.refresh();
  const current = activity.find(idOf(row));
  if (current) confirmSource(context, current);
}

/** The page shows the change already: its news needs no reading. */
export function acknowledge({ resourceVersions }: ApiReply): void {
  EventBus.emit('Realtime:HydrateRequested', {
    appliedResources: ['bankSync'],
    resourceVersions: resourceVersions ?? null,
    resources: [],
    source: changeSource,
  });
}

/** Shows the records that a decision has touched as they stand now. */
export async function showOutcome(
  { activity, choices, feedback }: DecisionContext,
  row: BankReviewRow,
  { reviewUpdate }: Decided,
): Promise<void> {
  const { affectedBankImportIds = [], transactions = [] } = reviewUpdate ?? {};
  feedback.takeAlong(affectedBankImportIds);
  const news = new Map(transactions.map((record) => [idOf(record), record]));
  const isWhole = affectedBankImportIds.includes(idOf(row)) && affectedBankImportIds.every((id) => news.has(id));
  if (!isWhole) await activity.refresh();
  const current = news.get(idOf(row)) ?? activity.find(idOf(row));
  if (current) choices.renew(current);
  if (isWhole) activity.replace(transactions);
}

/** Ends a decision after which there is nothing left to choose. */
export async function settleRecord(context: DecisionContext, row: BankReviewRow, reply: Decided, text: string): Promise<void> {
  context.choices.forget(idOf(row));
  context.feedback.finish(idOf(row), text);
  await showOutcome(context, row, reply);
}
