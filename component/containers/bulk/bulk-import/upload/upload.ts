import { changeLedger } from '#core/ledger/changeLedger';
import type { ImportedRow, ImportResult } from '#domain/bulkImport';
import { fromPence } from '#domain/money';
import { findUploadProblem, getOlderNote, type ReviewTransaction } from '../review/reviewRows';
import type { LedgerMode } from '../session/attributes';
import type { ImportWorkspace } from '../workspace';

const ledgers: Record<LedgerMode, ImportedRow['ledger']> = { spending: 'Spending', income: 'Income', creditRepayment: 'CreditRepay' };

const noAnswer = 'No answer came from the server. Press Upload again: what has arrived already is not added twice.';

/** What one request may carry, with some room for what goes around it. */
const maxBytes = 5 * 1024 * 1024 - 4096;

/** Sends all reviewed payments to the ledger in one go. */
export async function uploadReviewTransactions(
  workspace: ImportWorkspace,
  { transactions, show }: { transactions: readonly ReviewTransaction[]; show(transaction: ReviewTransaction): void },
): Promise<void> {
  const { session, service } = workspace;
  if (session.upload !== 'open') return;
  if (!transactions.length) return workspace.say('No transactions to upload.', true);
  for (const transaction of transactions) {
    const problem = findUploadProblem(transaction);
    if (!problem) continue;
    show(transaction);
    return workspace.say(`Transaction ${transaction.index}: ${problem}`, true);
  }
  const body = { csvFileName: session.csvFileName, transactions: transactions.map(toImportedRow) };
  const size = new TextEncoder().encode(JSON.stringify(body)).length;
  if (size > maxBytes) {
    const most = Math.floor((transactions.length * maxBytes) / size / 100) * 100;
    return workspace.say(
      `One upload holds about ${most} of these ${transactions.length} transactions. Split the file, or leave some out.`,
      true,
    );
  }

  session.upload = 'uploading';
  workspace.refresh();
  workspace.say(transactions.length === 1 ? 'Uploading 1 transaction...' : `Uploading ${transactions.length} transactions...`);
  const request = () => service.ask('POST /api/bulk-import/transactions', { body });
  let isSentAgain = false;
  const reply = await changeLedger({
    // Rows that had arrived although no answer came are known by now, and don't come in twice.
    send: () => request().catch(() => ((isSentAgain = true), request())),
    reads: ['transactions', 'merchantMap'],
    warn: ({ message }) => workspace.say(isSentAgain ? noAnswer : message || 'Bulk import upload failed.', true),
    record: {
      title: 'Bulk imported transactions',
      amount: fromPence(transactions.reduce((sum, { pence }) => sum + (pence ?? 0), 0)),
      details: [`${transactions.length} imported`],
    },
  });
  session.upload = reply.success ? 'uploaded' : 'open';
  if (reply.success) workspace.say(describe(reply as unknown as ImportResult, isSentAgain));
  // Another file may lie there by now.
  if (workspace.session === session) workspace.refresh();
}

function toImportedRow(transaction: ReviewTransaction): ImportedRow {
  const { index, rowIndex, pence, date, region, card, category, mode, merchant, originalMerchant, description } = transaction;
  const amount = fromPence(pence ?? 0).toFixed(2);
  const texts = { card, category, date, description: description.trim(), merchant: merchant.trim(), originalMerchant, region };
  return { ...texts, amount, index, rowIndex, ledger: ledgers[mode] };
}

function describe(result: ImportResult, isSentAgain: boolean): string {
  const { olderCount } = result;
  const [insertedCount, knownCount] = isSentAgain
    ? [result.insertedCount + result.knownCount, 0]
    : [result.insertedCount, result.knownCount];
  const uploaded = insertedCount === 1 ? 'Uploaded 1 transaction.' : `Uploaded ${insertedCount} transactions.`;
  const known = knownCount === 1 ? '1 was in your ledger already.' : `${knownCount} were in your ledger already.`;
  return [uploaded, knownCount ? known : '', getOlderNote(olderCount)].filter(Boolean).join(' ');
}
