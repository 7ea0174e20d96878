import { html, type Markup } from '#core/markup';
import type { BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import type { LedgerKind } from '#domain/ledger/entry';
import type { ReviewChoices } from '../records/reviewChoices';
import { wasOnItsWay } from '../records/recordWords';
import { actionButton, selectField } from './controls';
import { reconciliationSection } from './reconciliation';

/** Where the ledger row has the right kind already, there is nothing to choose but whether it stays. */
export function isKeepOnlyReview({ importState, ledgerLink }: BankTransactionMeta, ledger: LedgerKind): boolean {
  return importState === 'needs_review' && ledgerLink !== null && ledgerLink.type !== 'LoanRepay' && ledgerLink.type === ledger;
}

export function canImport({ importState, ledgerLink, canImport: isAllowed }: BankTransactionMeta): boolean {
  if (!isAllowed || ['imported', 'ignored', 'superseded'].includes(importState)) return false;
  return !ledgerLink || importState === 'needs_review';
}

/** What stands in the ledger is asked about only if a brokerage has told of it. */
const isLikelyCounted = ({ ledgerLink, brokerageCandidates = [] }: BankTransactionMeta) =>
  brokerageCandidates.some(({ counts }) => counts === 'likely' || ledgerLink !== null);

function linkedButtons({ bankImportId: id, ledgerLink, brokerageCandidates }: BankTransactionMeta, ledger: LedgerKind): Markup {
  const isSameKind = ledgerLink?.type === ledger;
  // Most often it is the brokerage's.
  const isMain = !brokerageCandidates?.length;
  const remove = actionButton(id, {
    classes: 'bankSyncReviewRemove',
    label: 'Remove from ledger',
    description: 'Delete the linked ledger entry and prevent this bank transaction from importing again.',
  });
  const keep = {
    classes: 'bankSyncReviewKeep',
    label: 'Keep',
    title: 'Keep ledger entry',
    description: 'Keep the current ledger entry and mark this transaction as reviewed.',
  };
  const update = {
    classes: 'bankSyncReviewImport',
    label: isSameKind ? 'Update payment' : ledger === 'LoanRepay' ? 'Replace with loan payment' : 'Update transaction',
    description: isSameKind
      ? 'Update the loan allocation and repayment split on the linked entry.'
      : 'Replace the linked entry with the selected transaction type and details.',
  };
  return html`${remove}${actionButton(id, { ...(isSameKind && ledger !== 'LoanRepay' ? keep : update), isMain })}`;
}

export function actionButtons(row: BankReviewRow, ledger: LedgerKind, choices: ReviewChoices): Markup {
  const meta = row.lumetoBankTransaction;
  const { bankImportId: id, importState, ledgerLink } = meta;
  if (meta.reconciliation?.requiresAction) return reconciliationSection(row, choices);
  if (importState === 'ignored' && !ledgerLink)
    return actionButton(id, {
      classes: 'bankSyncReviewRestore',
      label: 'Restore transaction',
      description: 'Return to review to add this transaction to your ledger.',
      isMain: true,
    });
  if (ledgerLink && canImport(meta)) return linkedButtons(meta, ledger);

  const isRecorded = ledgerLink !== null || importState === 'imported';
  const isImportable = canImport(meta) && !isRecorded;
  const [no, yes] = wasOnItsWay(meta) ? ['Leave out', 'Add'] : ['Ignore', 'Add to ledger'];
  const ignore = {
    classes: 'bankSyncReviewIgnore',
    label: no,
    title: 'Ignore transaction',
    description: 'Exclude this transaction from importing. You can restore it from bank history.',
    isDisabled: isRecorded,
  };
  const describe = () => {
    if (isRecorded) return 'This bank transaction is already recorded in your ledger.';
    return isImportable
      ? 'Add this bank transaction to your ledger using the details above.'
      : 'This transaction is not currently available to import.';
  };
  const add = {
    classes: 'bankSyncReviewImport',
    label: isRecorded ? 'Imported' : yes,
    description: describe(),
    isMain: !isLikelyCounted(meta),
    isDisabled: !isImportable,
  };
  return html`${actionButton(id, ignore)}${actionButton(id, add)}`;
}

export function mappingField(meta: BankTransactionMeta, ledger: LedgerKind, isWanted: boolean): Markup | string {
  const { bankImportId: id, importState, mapping } = meta;
  if (['imported', 'ignored', 'superseded'].includes(importState) || isKeepOnlyReview(meta, ledger)) return '';
  return html`<label class="bankReviewMappingField" data-bank_review_mapping_host="${id}"><input class="checkbox" type="checkbox" data-bank_review_remember="${id}"${isWanted ? ' checked' : ''}${mapping.eligible ? '' : ' disabled'}>Use these choices for future matching transactions</label>`;
}

const represented = 'This payment may already be represented by a connected brokerage account.';

/** Money moved to a linked brokerage, which tells of it too. */
export function brokerageFields(meta: BankTransactionMeta, chosen: string): Markup | string {
  const { bankImportId: id, importState, ledgerLink, brokerageCandidates = [] } = meta;
  if (brokerageCandidates.length === 0 || !['new', 'needs_review', 'baseline'].includes(importState)) return '';
  const accounts = brokerageCandidates.map(({ accountId, label }) => ({ value: accountId, label }));
  const [{ brokerageName }] = brokerageCandidates;
  const button = actionButton(id, {
    classes: 'bankSyncBrokerageTransfer',
    label: `Already represented by ${brokerageCandidates.length === 1 ? brokerageName : 'the selected brokerage'}`,
    description: 'Leave this payment to the brokerage account: your main account goes by what that reports.',
    isMain: isLikelyCounted(meta),
  });
  const doubts = {
    overdue: `${brokerageName} should have counted this payment by now, and hasn’t. Add it to your ledger if it went elsewhere.`,
    likely: represented,
    maybe: `${represented} If that hasn’t reported it yet, your main account changes once it does.`,
  };
  return html`<div class="bankReviewBrokerage"><p>${doubts[brokerageCandidates[0].counts]}</p>
${selectField(id, 'brokerage', 'Brokerage account', accounts, chosen)}${button}${ledgerLink ? '' : html`<p class="caption">You can also import this payment normally below.</p>`}</div>`;
}
