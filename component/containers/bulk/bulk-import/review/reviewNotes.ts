import { showNote } from '../steps/stepPanels';
import { getCorrectionNote, type Correction } from './corrections';
import { getInLedgerNote, getLoanNote, getOtherCardNote, getSpentBillNote } from './inLedger';
import { getKnownNote, getLeftOutNote, type Reason } from './knownPayments';
import { describeBalance } from './mainAccount';
import { getBillNote, type ReviewTransaction } from './reviewRows';

const element = (id: string) => document.getElementById(id)!;

interface Reviewed {
  /** What has to be known of the whole file. */
  fileNotes: readonly string[];
  /** Will be uploaded. */
  coming: readonly ReviewTransaction[];
  /** Are counted already, or not wanted. */
  stayingOut: ReadonlyMap<ReviewTransaction, Reason>;
  /** Look like payments of the ledger, but are uploaded unless the person leaves them out. */
  alike: readonly ReviewTransaction[];
  corrections: readonly Correction[];
  /** Seem to pay a loan, whether they are uploaded or not. */
  payingLoan: ReadonlySet<ReviewTransaction>;
  /** Some of those may have gone to a linked brokerage. */
  mayBeCapital: boolean;
  isUploaded: boolean;
  keepsBalance: boolean;
}

/** Says above the rows how many there are, and what somebody should know before they are uploaded. */
export function showNotes({
  fileNotes,
  coming,
  stayingOut,
  alike,
  corrections,
  payingLoan,
  mayBeCapital,
  isUploaded,
  keepsBalance,
}: Reviewed): void {
  const count = coming.length === 0 ? 'No transactions' : coming.length === 1 ? '1 transaction' : `${coming.length} transactions`;
  const out = stayingOut.size === 0 ? '' : stayingOut.size === 1 ? ', 1 stays out' : `, ${stayingOut.size} stay out`;
  for (const id of ['bulkImportReviewMeta', 'bulkImportReviewToolbarMeta']) element(id).textContent = count + out;
  // What can be done about it here, as long as it can.
  const findAll = (reason: Reason) => [...stayingOut].flatMap(([transaction, why]) => (why === reason ? transaction : []));
  const reasons = (['file', 'ledger', 'otherAccount', 'brokerage'] as const).map((reason) => getKnownNote(reason, findAll(reason)));
  const loanNote = getLoanNote(
    coming.filter((each) => !alike.includes(each)),
    payingLoan,
  );
  const advice = isUploaded ? [] : [...reasons, getCorrectionNote(corrections), getOtherCardNote(coming), getBillNote(coming), loanNote];
  showNote('bulkImportReviewNote', [...fileNotes, ...advice, getSpentBillNote(coming)]);
  const balance = isUploaded ? '' : describeBalance(coming, corrections, keepsBalance);
  element('bulkImportReviewBalance').querySelector('span')!.textContent = balance;
  element('bulkImportReviewBalance').hidden = balance === '';
  showQuestion('bulkImportReviewKnown', getInLedgerNote(alike, mayBeCapital));
  showQuestion('bulkImportReviewLeftOut', isUploaded ? '' : getLeftOutNote(findAll('leftOut')));
}

/** Beside its button. */
function showQuestion(id: string, text: string): void {
  element(id).querySelector('p')!.textContent = text;
  element(id).hidden = text === '';
}
