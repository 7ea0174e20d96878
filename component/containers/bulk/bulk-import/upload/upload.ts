import { changeLedger } from '#core/ledger/changeLedger';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import { getAppliedVersion } from '#core/state/storeVersions';
import type { FilePayment, ImportedRow, ImportResult } from '#domain/bulkImport';
import { scopeMatcher } from '#domain/ledger/scope';
import { fromPence } from '#domain/money';
import { findCorrections } from '../review/corrections';
import { toReviewedPayment } from '../review/filePayments';
import { findUploadProblem, type ReviewTransaction } from '../review/reviewRows';
import type { ImportSession } from '../session/importSession';
import type { ImportWorkspace } from '../workspace';

const noAnswer = 'No answer has come from the server yet. If you upload this file again, nothing is added twice.';

/** Sent once without an answer: the server may have their payments already. */
const unanswered = new WeakSet<ImportSession>();

/** What one request may carry, with some room for what goes around it. */
const maxBytes = 5 * 1024 * 1024 - 64 * 1024;

export interface Upload {
  coming: readonly ReviewTransaction[];
  /** Stay out because the ledger has them, each with its row there. Those that somebody has left out give that row what was `paid`. */
  recognised: (FilePayment & { entryId: number; paid?: number })[];
  /** Were taken out of the review. */
  leftOut: FilePayment[];
  /** Whether the opening balance holds what is older. */
  keepsBalance: boolean;
  /** What the file's credit card owes now, if somebody has said so. */
  owed?: { card: string; amount: number; date: string };
}

interface Review {
  readonly transactions: readonly ReviewTransaction[];
  readonly stayingOutCount: number;
  /** What is wrong with the sum that somebody has entered for a card. */
  readonly problemOfOwed: string;
  show(transaction: ReviewTransaction): void;
  /** Once the server has told what the ledger has of them. */
  findNew(transactions: readonly ReviewTransaction[]): Promise<Upload>;
}

const nothingNew = 'All of these transactions stay out. Press + beside any that should come in.';

/** Sends all reviewed payments to the ledger in one go. */
export async function uploadReviewTransactions(workspace: ImportWorkspace, review: Review): Promise<void> {
  const { session } = workspace;
  const { transactions, stayingOutCount } = review;
  if (session.upload !== 'open') return;
  const problem = findProblem(session, review);
  if (problem) return workspace.say(problem, true);
  session.upload = 'uploading';
  workspace.refresh();
  workspace.say(transactions.length === 1 ? 'Uploading 1 transaction...' : `Uploading ${transactions.length} transactions...`);
  const upload = await review.findNew(transactions);
  const comingCount = upload.coming.length;
  const isEmptied = transactions.length + stayingOutCount === 0;
  // The next file is to leave out, too, what somebody has taken out of this one, and what was typed gets the bank's sums.
  if (comingCount || (!isEmptied && upload.leftOut.length) || upload.recognised.some(({ paid }) => paid))
    return send(workspace, session, upload, stayingOutCount + transactions.length - comingCount);
  session.upload = 'open';
  workspace.refresh();
  workspace.say(isEmptied ? 'No transactions to upload.' : nothingNew, true);
}

function findProblem(session: ImportSession, { transactions, problemOfOwed, show }: Review): string {
  for (const transaction of transactions) {
    const problem = findUploadProblem(transaction);
    if (!problem) continue;
    show(transaction);
    return `Transaction ${transaction.index}: ${problem}`;
  }
  if (problemOfOwed) return problemOfOwed;
  const request = toRequest(session, { coming: transactions, recognised: [], leftOut: [], keepsBalance: true });
  const size = new TextEncoder().encode(JSON.stringify(request)).length;
  const most = Math.floor((transactions.length * maxBytes) / size / 100) * 100;
  return size > maxBytes
    ? `One upload holds about ${most} of these ${transactions.length} transactions. Split the file, or leave some out.`
    : '';
}

function toRequest(session: ImportSession, { coming, recognised, leftOut, keepsBalance, owed }: Upload) {
  return {
    csvFileName: session.csvFileName,
    transactions: coming.map((transaction) => toImportedRow(session, transaction)),
    recognised,
    leftOut,
    keepsBalance,
    owed,
  };
}

async function send(workspace: ImportWorkspace, session: ImportSession, upload: Upload, stayingOutCount: number): Promise<void> {
  const { coming } = upload;
  const correctedCount = findCorrections(upload.recognised).length;
  const body = toRequest(session, upload);
  let isSentAgain = unanswered.has(session);
  const comparedTo = getAppliedVersion('transactions');
  // Sent again, it may have changed the ledger itself.
  const request = () => workspace.service.importBulkTransactions({ ...body, ...(!isSentAgain && { comparedTo }) });
  let answer: ReturnType<typeof request> | undefined;
  let isAnswered = false;
  const finish = (stored: object) => {
    session.upload = 'uploaded';
    workspace.say(
      describe(stored as ImportResult, isSentAgain, stayingOutCount) + describeCorrected(correctedCount) + describeHidden(coming),
    );
    // Another file may lie there by now.
    if (workspace.session !== session) return;
    // What the review advises before an upload no longer holds.
    if (session.step === 'review') workspace.render();
    else workspace.refresh();
  };
  const reply = await changeLedger({
    async send() {
      // Rows that had arrived although no answer came are known by now, and don't come in twice.
      answer = request().catch(() => ((isSentAgain = true), request()));
      const reply = await answer;
      isAnswered = true;
      return reply;
    },
    reads: ['transactions', 'merchantMap'],
    warn: ({ message }) => workspace.say(isAnswered ? message || 'Bulk import upload failed.' : noAnswer, true),
    record: coming.length
      ? {
          title: 'Bulk imported transactions',
          amount: fromPence(coming.reduce((sum, { pence }) => sum + (pence ?? 0), 0)),
          details: [`${coming.length} imported`],
        }
      : undefined,
  });
  if (reply.success) return finish(reply);
  session.upload = 'open';
  if (!isAnswered) unanswered.add(session);
  if (workspace.session === session) workspace.refresh();
  // Thousands of rows may need longer on a slow line than a change is waited for.
  const late = isAnswered ? null : await answer?.catch(() => null);
  if (late?.success && session.upload === 'open') finish(late);
}

function toImportedRow({ otherPayments }: ImportSession, transaction: ReviewTransaction): ImportedRow {
  const { index, rowIndex, region, category, description } = transaction;
  const number = otherPayments.get(rowIndex);
  return {
    ...toReviewedPayment(transaction),
    ...{ index, rowIndex, region, category, description: description.trim() },
    ...(number !== undefined && { number }),
  };
}

function describe(result: ImportResult, isSentAgain: boolean, stayingOutCount: number): string {
  const [insertedCount, outCount] = isSentAgain
    ? [result.insertedCount + result.knownCount, stayingOutCount]
    : [result.insertedCount, result.knownCount + stayingOutCount];
  const uploaded = insertedCount === 1 ? 'Uploaded 1 transaction.' : `Uploaded ${insertedCount} transactions.`;
  return outCount ? `${uploaded} ${outCount} stayed out.` : uploaded;
}

const describeCorrected = (count: number): string =>
  count === 0 ? '' : ` ${count === 1 ? '1 sum' : `${count} sums`} in your ledger corrected.`;

/** After last year's file the ledger looks as before. */
function describeHidden(transactions: readonly ReviewTransaction[]): string {
  const { selectedMonths, selectedYears } = readToolbarFilters();
  const isInScope = scopeMatcher(selectedMonths, selectedYears);
  return transactions.every(({ date }) => isInScope(date)) ? '' : ' To see all of them, choose their months and years above your ledger.';
}
