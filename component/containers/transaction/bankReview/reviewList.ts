import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { VirtualList } from '#core/lists/virtualList';
import type { Markup } from '#core/markup';
import '#core/notificationRequest';
import type { BankReviewRow } from '#domain/bankRecords';
import { redrawInPlace } from './redrawInPlace';
import { emptyReview } from './markup/reviewRow';
import { syncSchedule } from './markup/syncSchedule';
import type { RowFeedback } from './decisions/rowFeedback';
import type { OpenRecords } from './openRecords';
import type { BankActivity } from './records/bankActivity';
import type { ReviewFilter } from './records/recordPages';
import { accountName } from './records/recordWords';
import type { ReviewChoices } from './records/reviewChoices';
import { ReviewEntries } from './reviewEntries';

const scrollId = 'bankSyncReviewScroll';
const contentId = 'bankSyncReviewList';
/** So many lines before the end of what has been read, more is asked for. */
const readAhead = 80;

const titles: Record<ReviewFilter, string> = { needs_review: 'Transactions needing review', history: 'Bank transaction history' };

/** The records of the chosen tab and account. Only those in view stand in the page, however many there are. */
export class ReviewList {
  #list: VirtualList | null = null;
  readonly #entries: ReviewEntries;

  constructor(
    private readonly activity: BankActivity,
    private readonly choices: ReviewChoices,
    private readonly records: OpenRecords,
    private readonly feedback: RowFeedback,
  ) {
    this.#entries = new ReviewEntries(choices);
  }

  render(): void {
    const { list, filter, loadError } = this.activity;
    write('bankSyncReviewTitle', titles[filter]);
    this.#showNotice(loadError && list.shown.length > 0 ? `${loadError} Showing previously loaded transactions.` : '');
    const edited = this.#edited;
    const next = edited && this.neighbourOf(edited.lumetoBankTransaction.bankImportId);
    this.#entries.take(list.shown, this.#notes());
    document.getElementById(contentId)?.classList.toggle('isEmpty', list.shown.length === 0);
    redrawInPlace(document.getElementById(contentId)!, () => this.#write());
    this.refreshHeights();
    if (edited && !this.recordOf(edited.lumetoBankTransaction.bankImportId)) this.#leave(edited, next);
  }

  /** The record in whose form the user is; whatever they decide themselves is closed before it goes. */
  get #edited(): BankReviewRow | undefined {
    const row = document.activeElement?.closest<HTMLElement>(`#${contentId} > .bankReviewRow`);
    const id = row?.dataset.bank_review_row ?? '';
    return this.choices.isOpen(id) ? this.recordOf(id) : undefined;
  }

  /** Its form went while somebody was in it. */
  #leave(row: BankReviewRow, next = ''): void {
    this.focusRecord(next);
    const { bankImportId: id } = row.lumetoBankTransaction;
    // The user has decided about it here: the answer is still to be told, or didn't come.
    if (this.feedback.isBusy(id) || this.feedback.isUnanswered(id)) return;
    const why = this.feedback.isTakenAlong(id) ? '' : ': it was decided on another device, or its bank has changed it';
    const message = `“${this.choices.valuesOf(row).name}” waits no more${why}.`;
    EventBus.emit('Notification:Show', { eyebrow: 'Bank Activity', title: 'Already Decided', message, tone: 'info' });
  }

  #write(): void {
    if (this.#list?.isInPage) this.#list.update(this.#entries);
    else
      this.#list = new VirtualList({
        rows: this.#entries,
        scrollId,
        contentId,
        tag: 'div',
        rows_in_block: 12,
        keep_parity: false,
        show_no_data_row: false,
        callbacks: { clusterChanged: () => this.#syncRows() },
      });
    this.#syncRows();
  }

  refreshHeights(): void {
    if (document.getElementById(scrollId)?.clientHeight) this.#list?.refresh();
  }

  /** The record of a row in the page. */
  recordOf(id: string | undefined): BankReviewRow | undefined {
    return this.#entries.find(id ?? '')?.row;
  }

  elementOf(id: string): HTMLElement | null {
    return document.querySelector<HTMLElement>(`#${contentId} > [data-bank_review_row="${CSS.escape(id)}"]`);
  }

  /** After the last record the focus stays at the empty list, on its tab. */
  focusRecord(id: string): void {
    const summary = this.elementOf(id)?.querySelector<HTMLElement>('.bankReviewSummary');
    (summary ?? document.querySelector<HTMLElement>('.bankSyncFilterTab.isActive'))?.focus();
  }

  scrollToTop(): void {
    document.getElementById(scrollId)?.scrollTo(0, 0);
  }

  /** Brings a record into the page, reading on until it is there. */
  async reveal(id: string): Promise<HTMLElement | null> {
    while (this.#entries.placeOf(id) === undefined && this.activity.list.hasMore) await this.activity.readMore();
    const place = this.#entries.placeOf(id);
    const scroller = document.getElementById(scrollId);
    if (place === undefined || !scroller || !this.#list) return null;
    if (!this.elementOf(id)) scroller.scrollTop = this.#list.getRowOffsets()[place];
    this.#list.refresh();
    this.elementOf(id)?.scrollIntoView({ block: 'nearest' });
    return this.elementOf(id);
  }

  neighbourOf(id: string): string | undefined {
    return this.#entries.neighbourOf(id);
  }

  destroy(): void {
    this.#list?.destroy(true);
    this.#list = null;
  }

  #showNotice(text: string): void {
    write('bankSyncReviewStatus', text);
    const notice = document.getElementById('bankSyncReviewRefreshNotice');
    if (notice) notice.hidden = text === '';
  }

  #notes(): (Markup | null)[] {
    const { list, filter, loadError, chosenAccounts, accounts } = this.activity;
    const schedule = filter === 'needs_review' ? syncSchedule(chosenAccounts, (account) => accountName(account, accounts)) : null;
    if (list.shown.length > 0) return [list.hasMore ? null : schedule];
    if (loadError) return [emptyReview('Unable to load Bank Activity', loadError, true), schedule];
    if (!list.isRead) return [emptyReview('Loading bank activity', 'Checking for records to review…')];
    if (filter === 'history')
      return [
        emptyReview(
          'No transaction history',
          'Available bank transactions, including up to 90 days from before connection, will appear here.',
        ),
      ];
    return [emptyReview('Nothing needs attention', 'Lumeto will place uncertain or changed bank activity here.'), schedule];
  }

  /** Rows are written as their records have them; number, choices and open forms come from here. */
  #syncRows(): void {
    const rows = document.querySelectorAll<HTMLElement>(`#${contentId} > .bankReviewRow`);
    for (const element of rows) {
      const entry = this.#entries.find(element.dataset.bank_review_row!);
      if (!entry) continue;
      const number = element.querySelector('.idList')!;
      if (number.textContent !== String(entry.number)) number.textContent = String(entry.number);
      this.records.sync(element, entry.row);
    }
    const last = this.#entries.placeOf([...rows].at(-1)?.dataset.bank_review_row ?? '') ?? 0;
    if (this.activity.list.hasMore && last > this.#entries.length - readAhead) void this.activity.readMore();
  }
}
