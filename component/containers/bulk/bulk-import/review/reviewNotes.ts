import { showNote } from '../steps/stepPanels';
import { getInLedgerNote, getOtherCardNote, getSpentBillNote } from './inLedger';
import { getKnownNote, type Reason } from './knownPayments';
import { describeBalance } from './mainAccount';
import { getBillNote, type ReviewTransaction } from './reviewRows';

const element = (id: string) => document.getElementById(id)!;

interface Reviewed {
  /** What has to be known of the whole file. */
  fileNotes: readonly string[];
  /** Will be uploaded. */
  coming: readonly ReviewTransaction[];
  /** Are counted already. */
  stayingOut: ReadonlyMap<ReviewTransaction, Reason>;
  /** Look like payments of the ledger, but are uploaded unless the person leaves them out. */
  alike: readonly ReviewTransaction[];
  /** Some of those may have gone to a linked brokerage. */
  mayBeCapital: boolean;
  isUploaded: boolean;
  keepsBalance: boolean;
}

/** Says above the rows how many there are, and what somebody should know before they are uploaded. */
export function showNotes({ fileNotes, coming, stayingOut, alike, mayBeCapital, isUploaded, keepsBalance }: Reviewed): void {
  const count = coming.length === 0 ? 'No transactions' : coming.length === 1 ? '1 transaction' : `${coming.length} transactions`;
  const out = stayingOut.size === 0 ? '' : stayingOut.size === 1 ? ', 1 stays out' : `, ${stayingOut.size} stay out`;
  for (const id of ['bulkImportReviewMeta', 'bulkImportReviewToolbarMeta']) element(id).textContent = count + out;
  // What can be done about it here, as long as it can.
  const reasons = (['file', 'ledger', 'otherAccount', 'brokerage'] as const).map((reason) =>
    getKnownNote(
      reason,
      [...stayingOut].filter((each) => each[1] === reason).map(([transaction]) => transaction),
    ),
  );
  const advice = isUploaded ? [] : [...reasons, getOtherCardNote(coming), getBillNote(coming)];
  showNote('bulkImportReviewNote', [...fileNotes, ...advice, getSpentBillNote(coming)]);
  const balance = isUploaded ? '' : describeBalance(coming, keepsBalance);
  element('bulkImportReviewBalance').querySelector('span')!.textContent = balance;
  element('bulkImportReviewBalance').hidden = balance === '';
  element('bulkImportReviewKnown').querySelector('p')!.textContent = getInLedgerNote(alike, mayBeCapital);
  element('bulkImportReviewKnown').hidden = alike.length === 0;
}
