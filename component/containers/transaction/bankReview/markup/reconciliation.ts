import { formatAmount } from '#core/amounts';
import { html, type Markup } from '#core/markup';
import type { BankReconciliation, BankReviewRow } from '#domain/bankRecords';
import { changeableFields } from '../records/detailChanges';
import type { ReviewChoices } from '../records/reviewChoices';
import { currencyPrefix } from '../records/recordWords';
import { actionButton, fieldLine } from './controls';
import { decisionButton, shownDate, type Decision, type Question } from './decisionButton';
import { matchList } from './matches';

function dateFact({ confirmedDate, originalPendingDate, settlementDate }: BankReconciliation): Markup {
  if (confirmedDate) return html`${shownDate(confirmedDate)} <span class="muted">(Confirmed)</span>`;
  if (originalPendingDate) return html`${shownDate(originalPendingDate)} <span class="muted">(Pending)</span>`;
  if (settlementDate) return html`${shownDate(settlementDate)} <span class="muted">(Booked)</span>`;
  return shownDate('');
}

function facts({ reconciliation, money }: Question): Markup {
  const { originalAmount, settledAmount, currentLedger } = reconciliation;
  const fact = (content: Markup) => html`<span class="bankReviewFact">${content}</span>`;
  const amounts = fact(
    html`<span class="muted">Pending</span> <b>${money(originalAmount)}</b><span class="muted bankReviewSecond">Booked</span> <b>${money(settledAmount)}</b>`,
  );
  const ledger =
    currentLedger && fact(html`<b>${money(currentLedger.amount)} <span aria-hidden="true">·</span> ${shownDate(currentLedger.date)}</b>`);
  return html`<div class="bankReviewFacts">${fieldLine('Amounts', amounts)}${fieldLine('Date', fact(dateFact(reconciliation)))}${ledger ? fieldLine('In ledger', ledger) : ''}</div>`;
}

/** Says what becomes of details that were changed while the question is still open. */
function detailsNotice(row: BankReviewRow, id: string, choices: ReviewChoices): Markup | string {
  const isLinked = row.lumetoBankTransaction.ledgerLink !== null;
  if (isLinked && !changeableFields(row)) return '';
  const save = {
    classes: 'bankSyncReviewSaveDetails',
    label: 'Save details',
    description: 'Save changes to the existing entry. Its amount, date and matching decision stay the same.',
    isMain: true,
  };
  const note = isLinked
    ? 'Save details updates this ledger entry. Match payment and Approve settlement are separate actions.'
    : 'These details are for a new entry. Choose Keep separate, then Add to ledger to use them. Matching keeps the existing entry’s details.';
  return html`<div class="bankReviewDetailsNotice" data-bank_review_details_notice="${id}"${choices.hasNewDetails(row) ? '' : ' hidden'}>${isLinked ? actionButton(id, save) : ''}<p>${note}</p></div>`;
}

function dateQuestion(question: Question, chosen: string): Markup {
  const { id } = question;
  const field = html`<custom-date class="control bankReviewControl" aria-label="Confirm purchase date" data-bank_review_confirmed_date="${id}" value="${chosen}"></custom-date>`;
  const button = decisionButton(question, { action: 'date', label: 'Confirm date', name: 'Confirm purchase date', isMain: true });
  return html`<div class="bankReviewDateQuestion">${fieldLine('Purchase date', field)}${button}</div>`;
}

function decisions(question: Question): Markup {
  const { id, isLinked, reconciliation } = question;
  const { canDismiss, needsDateConfirmation, candidates, settledAmount, settlementDate, originalPendingDate, currentLedger } =
    reconciliation;
  const leave = isLinked
    ? {
        classes: 'bankSyncReviewRemove',
        label: 'Remove from ledger',
        title: 'Remove authorisation from ledger',
        description: 'Delete the linked ledger entry and prevent this bank transaction from importing again.',
      }
    : {
        classes: 'bankSyncReviewIgnore',
        label: 'Ignore',
        title: 'Ignore transaction',
        description: 'Exclude this bank transaction from importing. You can restore it from bank history.',
      };
  const offered: Decision[] = [];
  if (isLinked && canDismiss) offered.push({ action: 'dismiss', label: 'Dismiss review' });
  if (!needsDateConfirmation && (!isLinked || candidates.length > 0))
    offered.push({ action: 'separate', label: 'Keep separate', name: 'Confirm separate transaction' });
  // Where the amount stands already, only the matches are in question.
  const isSettled = candidates.length > 0 && currentLedger?.amount === settledAmount;
  if (isLinked && settledAmount !== null && !isSettled && (settlementDate || originalPendingDate) && !needsDateConfirmation)
    offered.push({ action: 'settle', label: 'Approve settlement', isMain: true });
  return html`<div class="bankReviewDecisions">${actionButton(id, leave)}${offered.map((decision) => decisionButton(question, decision))}</div>`;
}

/** Which payments are one and the same, and what the user can say to it. */
export function reconciliationSection(row: BankReviewRow, choices: ReviewChoices): Markup {
  const { bankImportId: id, ledgerLink, reconciliation } = row.lumetoBankTransaction;
  const prefix = currencyPrefix(row.transactionAmount.currency);
  const money: Question['money'] = (amount) =>
    typeof amount === 'number' && Number.isFinite(amount) ? `${prefix}${formatAmount(Math.abs(amount))}` : 'Unavailable';
  const question: Question = { id, isLinked: ledgerLink !== null, reconciliation: reconciliation!, money };
  const isLate = question.reconciliation.reasons.includes('settlement_outside_automatic_window');
  return html`<section class="bankReviewReconciliation" aria-label="Bank transaction review">
${isLate ? html`<p class="bankReviewNote">This ledger entry is more than 12 days old. Review and approve the settlement before changing it.</p>` : ''}
${detailsNotice(row, id, choices)}${facts(question)}
${question.reconciliation.needsDateConfirmation ? dateQuestion(question, choices.valuesOf(row).confirmed_date) : ''}
${matchList(question)}${decisions(question)}</section>`;
}
