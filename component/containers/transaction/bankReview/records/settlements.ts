import type { BankReconciliation, BankReconciliationCandidate, BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';

const candidatesOf = (question: BankReconciliation | undefined) => question?.candidates ?? [];
const isBankRecord = ({ bankImportId }: BankReconciliationCandidate) => Boolean(bankImportId);

function isOpen(question: BankReconciliation | undefined): boolean {
  return question !== undefined && question.requiresAction && !question.needsDateConfirmation;
}

/** The one record that a question offers to settle; null when there are several, or none. */
function onlyMatch(question: BankReconciliation | undefined): string | null {
  const matches = candidatesOf(question).filter(isBankRecord);
  return matches.length === 1 && matches[0].canSettle ? matches[0].bankImportId! : null;
}

function pointsAt(question: BankReconciliation | undefined, link: NonNullable<BankTransactionMeta['ledgerLink']>): boolean {
  return candidatesOf(question)
    .filter((candidate) => !isBankRecord(candidate))
    .every(({ ledgerType, ledgerId }) => ledgerType === link.type && ledgerId === link.id);
}

function settles(owner: BankReviewRow, twin: BankReviewRow): boolean {
  const [mine, its] = [owner.lumetoBankTransaction, twin.lumetoBankTransaction];
  return (
    mine.accountId === its.accountId &&
    owner.transactionAmount.currency === twin.transactionAmount.currency &&
    mine.bookingStatus !== its.bookingStatus &&
    !its.ledgerLink &&
    ['needs_review', 'baseline'].includes(its.importState) &&
    isOpen(its.reconciliation) &&
    onlyMatch(its.reconciliation) === mine.bankImportId &&
    pointsAt(mine.reconciliation, mine.ledgerLink!) &&
    pointsAt(its.reconciliation, mine.ledgerLink!)
  );
}

/**
 * A bank may report a payment twice, pending and booked. Where one record is in the ledger and both name each other as
 * the only match, the list shows that one alone. Gives the record that stands for each one left out.
 */
export function settlementOwners(rows: ReadonlyMap<string, BankReviewRow>): Map<string, string> {
  const owners = new Map<string, string>();
  for (const row of rows.values()) {
    const { bankImportId, ledgerLink, importState, reconciliation } = row.lumetoBankTransaction;
    const match = ledgerLink && importState === 'needs_review' && isOpen(reconciliation) ? onlyMatch(reconciliation) : null;
    const twin = match && rows.get(match);
    if (twin && settles(row, twin)) owners.set(match, bankImportId);
  }
  return owners;
}

export function groupSettlements(rows: ReadonlyMap<string, BankReviewRow>): readonly BankReviewRow[] {
  const owners = settlementOwners(rows);
  return [...rows.values()].filter((row) => !owners.has(row.lumetoBankTransaction.bankImportId));
}

/** The record under which another one is shown; itself if it stands on its own. */
export function representativeId(rows: ReadonlyMap<string, BankReviewRow>, id: string): string {
  const group = [...rows.values()].find((row) => row.lumetoBankTransaction.representedBankImportIds?.includes(id));
  return group?.lumetoBankTransaction.bankImportId ?? settlementOwners(rows).get(id) ?? id;
}
