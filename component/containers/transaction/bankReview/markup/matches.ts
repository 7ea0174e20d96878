import { html, type Markup } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import type { BankReconciliationCandidate } from '#domain/bankRecords';
import type { LedgerKind } from '#domain/ledger/entry';
import { displayDate } from '../records/recordWords';
import { decisionButton, shownDate, type Question } from './decisionButton';

interface Match {
  title: string;
  /** Why nothing can be done here. */
  note?: string;
  button?: Markup;
}

/** What the ledger calls it, for an entry that the page has. */
function entryName({ ledgerId, ledgerType }: BankReconciliationCandidate): string {
  const entry = FinancialState.TRANSACTION.LIST.find(({ id, ledger }) => id === ledgerId && ledger === ledgerType);
  return entry?.name ? `${entry.name} · ` : '';
}

function kindName(kind: LedgerKind): string {
  return { Spending: 'Spending', Income: 'Income', CreditRepay: 'Credit repayment', LoanRepay: 'Loan repayment' }[kind];
}

const isEntry = ({ bankImportId }: BankReconciliationCandidate) => !bankImportId;

function ledgerMatch(question: Question, candidate: BankReconciliationCandidate, position: number): Match {
  const title = `${kindName(candidate.ledgerType)} entry ${candidate.ledgerId ?? ''}`.trim();
  if (question.isLinked)
    return {
      title: `Possible matching ${title}`,
      note: 'This payment already has a ledger entry. Remove a duplicate, or keep separate payments.',
    };
  if (!candidate.canLink) return { title: `Possible matching ${title}`, note: 'This ledger entry cannot be linked.' };
  const name = `Link ${title}: ${question.money(candidate.amount)}, ${displayDate(candidate.date)}`;
  return { title, button: decisionButton(question, { action: 'link', label: 'Link entry', name, candidate: position }) };
}

function bankMatch(question: Question, candidate: BankReconciliationCandidate, position: number): Match {
  const title = 'Possible matching bank transaction';
  const { isLinked, money, reconciliation } = question;
  const { importState, ledgerId, ledgerType, canSettle } = candidate;
  if (importState === 'ignored' || importState === 'superseded')
    return { title, note: 'This bank record has already been ignored or replaced.' };
  if (isLinked && ledgerId)
    return { title, note: 'Both payments are already in your ledger. Remove the duplicate entry, or keep them as separate payments.' };
  if (canSettle) {
    const name = `Match bank transaction: ${money(candidate.amount)}, ${displayDate(candidate.date)}`;
    return { title, button: decisionButton(question, { action: 'settle', label: 'Match payment', name, candidate: position }) };
  }
  if (isLinked) return { title, note: 'This payment is already in your ledger. Review the other bank record to link it to this entry.' };
  if (!ledgerId)
    return {
      title,
      note: 'These bank records are not an unmatched pending and booked pair. Ignore a confirmed duplicate, or keep separate payments.',
    };
  const entry = reconciliation.candidates.findIndex(
    (other) => isEntry(other) && other.ledgerType === ledgerType && other.ledgerId === ledgerId && other.canLink,
  );
  if (entry < 0) return { title, note: 'The linked ledger entry is not available for matching.' };
  const { amount, date } = reconciliation.candidates[entry];
  const name = `Match existing ${kindName(ledgerType)} entry ${ledgerId}: ${money(amount)}, ${displayDate(date)}`;
  return { title, button: decisionButton(question, { action: 'link', label: 'Match payment', name, candidate: entry }) };
}

export function matchList(question: Question): Markup | string {
  const { candidates } = question.reconciliation;
  if (candidates.length === 0) return '';
  const items = candidates.map((candidate, position) => {
    const { title, note, button = '' } = (isEntry(candidate) ? ledgerMatch : bankMatch)(question, candidate, position);
    return html`<li class="bankReviewMatch"><div><p>${title}</p><p class="muted">${entryName(candidate)}${question.money(candidate.amount)} <span aria-hidden="true">·</span> ${shownDate(candidate.date)}</p>${note ? html`<p class="bankReviewMatchNote muted">${note}</p>` : ''}</div>${button}</li>`;
  });
  return html`<div class="bankReviewMatches"><p class="muted">Matches</p><ul>${items}</ul></div>`;
}
