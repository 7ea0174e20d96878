import { UiEvents } from '#core/elements/uiEvents';
import { UserState } from '#core/state/userState';
import type { ImportSession, ImportStep } from '../session/importSession';

const element = (id: string) => document.getElementById(id)!;

/** Which parts of the page belong to each step. */
const shownIn: Record<string, readonly ImportStep[]> = {
  bulkImportFileName: ['headers', 'categories'],
  bulkImportReviewToolbarTitle: ['review'],
  bulkImportAddConditionBlock: ['headers'],
  bulkImportAddLabelBlock: ['headers'],
  bulkImportClear: ['headers', 'categories'],
  bulkImportBack: ['categories', 'review'],
  bulkImportNext: ['headers'],
  bulkImportFinishReview: ['categories'],
  bulkImportUpload: ['review'],
  bulkImportMapper: ['headers', 'categories'],
  bulkImportMoves: ['categories'],
  bulkImportPreviewPanel: ['headers'],
  bulkImportReviewPanel: ['review'],
};

export function showStep({ step, csvFileName, headers }: ImportSession): void {
  // Without a file the dialog is only there to choose one.
  document.querySelector('.bulkImportDialog')!.classList.toggle('isSavedMappingPickerOpen', headers.length === 0);
  element('bulkImportFileName').textContent = csvFileName || 'No CSV selected';
  for (const [id, steps] of Object.entries(shownIn)) element(id).hidden = !steps.includes(step);
  element('bulkImportBills').hidden = UserState.CARDS.CREDIT.length === 0;
  element('bulkImportCash').hidden = !UserState.CARDS.DEBIT.includes('Cash');
  element('bulkImportWorkspace').classList.toggle('isCategoryStep', step === 'categories');
  element('bulkImportWorkspace').classList.toggle('isReviewStep', step === 'review');
  for (const id of ['bulkImportMapSection', 'bulkImportMapper'])
    element(id).dataset.docs = step === 'categories' ? 'bulkImportCategories' : 'bulkImportMapping';
}

/** One orange note, a line for each thing to know. */
export function showNote(id: string, lines: readonly string[]): void {
  const text = lines.filter(Boolean).join('\n');
  // A note that says the same isn't read out again.
  if (element(id).textContent !== text) element(id).textContent = text;
  element(id).hidden = text === '';
}

/** Each step's button takes the place of the last one's, where the second click of a double one would go on unseen. */
export function onFirstClick(selector: string, run: () => unknown): void {
  UiEvents.onClick(selector, ({ detail }) => (detail > 1 ? undefined : run()));
}

/** The button that led here is gone. The next Enter goes on to what is missing, but never uploads by itself. */
export function focusStep({ step }: ImportSession): void {
  element({ headers: 'bulkImportNext', categories: 'bulkImportFinishReview', review: 'bulkImportReviewContent' }[step]).focus();
}

/** Dims the page and says what it is busy with; an empty text ends it. */
export function showBusy(text: string): void {
  element('bulkImportWorkspace').classList.toggle('isTransitioning', text !== '');
  element('bulkImportStepLoading').hidden = text === '';
  if (text) element('bulkImportStepLoadingText').textContent = text;
}
