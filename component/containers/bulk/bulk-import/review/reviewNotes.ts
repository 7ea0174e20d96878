import { showNote } from '../steps/stepPanels';
import { getInLedgerNote, getOtherCardNote } from './inLedger';
import { getKnownNote } from './knownPayments';
import { countOlderThanOpening, getOlderNote, getRefundNote, type ReviewTransaction } from './reviewRows';

const element = (id: string) => document.getElementById(id)!;

interface Reviewed {
  /** What has to be known of the whole file. */
  fileNotes: readonly string[];
  /** Will be uploaded. */
  coming: readonly ReviewTransaction[];
  /** Came in with an earlier file. */
  known: readonly ReviewTransaction[];
  /** Look like payments of the ledger, but are uploaded unless the person leaves them out. */
  alike: readonly ReviewTransaction[];
  isUploaded: boolean;
}

/** Says above the rows how many there are, and what somebody should know before they are uploaded. */
export function showNotes({ fileNotes, coming, known, alike, isUploaded }: Reviewed): void {
  const count = coming.length === 0 ? 'No transactions' : coming.length === 1 ? '1 transaction' : `${coming.length} transactions`;
  const out = known.length === 0 ? '' : known.length === 1 ? ', 1 stays out' : `, ${known.length} stay out`;
  for (const id of ['bulkImportReviewMeta', 'bulkImportReviewToolbarMeta']) element(id).textContent = count + out;
  // What can be done about it here, as long as it can.
  const advice = isUploaded ? [] : [getKnownNote(known), getOtherCardNote(coming), getRefundNote(coming)];
  showNote('bulkImportReviewNote', [...fileNotes, ...advice, getOlderNote(countOlderThanOpening(coming))]);
  element('bulkImportReviewKnown').querySelector('p')!.textContent = getInLedgerNote(alike);
  element('bulkImportReviewKnown').hidden = alike.length === 0;
}
