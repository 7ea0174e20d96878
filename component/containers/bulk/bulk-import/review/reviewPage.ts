import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { VirtualList } from '#core/lists/virtualList';
import { followPictures } from '#core/merchants/suggestionTemplates';
import { isTourActive } from '#core/service/tourGate';
import { FinancialState } from '#core/state/financialState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { getFileNotes } from '../rows/fileNotes';
import { rememberFocus } from '../rememberFocus';
import { MappedRows } from '../rows/mappedRows';
import type { ImportSession } from '../session/importSession';
import { deleteItems } from '../values/deletions';
import type { Upload } from '../upload/upload';
import type { ImportPage, ImportWorkspace } from '../workspace';
import { readReview, type ReviewTransaction } from './reviewRows';
import { amountWithSign, reviewEditRow, reviewTransactionRow } from './reviewTemplates';
import { findCorrections } from './corrections';
import { findBillsToldTwice } from './inLedger';
import { KnownPayments, type Reason } from './knownPayments';
import { showNotes } from './reviewNotes';
import { isEdited, keepEdit } from './keepEdit';
import { OwedField } from './owedField';
import { RowEditor } from './rowEditor';

/** "12,345,678.00 EUR" */
const LONGEST_SUM = 17;

const element = (id: string) => document.getElementById(id)!;

/** Every payment as it will stand in the ledger, to be put right before it does. */
export class ReviewPage implements ImportPage {
  readonly #editor: RowEditor;
  #transactions: ReviewTransaction[] = [];
  /**
   * All that the server compares with the ledger. Those that were taken out are among them, or the ledger's row of one would
   * count as the next one that reads alike.
   */
  #askedAbout: ReviewTransaction[] = [];
  #fileNotes: readonly string[] = [];
  #known: KnownPayments | null = null;
  #owedField: OwedField | null = null;
  /** Those that are counted already, and why: they stay out. */
  #stayingOut: ReadonlyMap<ReviewTransaction, Reason> = new Map();
  /** Those that come in, though the ledger has one that looks the same. */
  #alike: ReadonlySet<ReviewTransaction> = new Set();
  /** What the payments were last compared with. */
  #ledger: readonly LedgerEntry[] = [];
  #list: VirtualList | null = null;
  #session: ImportSession | null = null;

  constructor(private readonly workspace: ImportWorkspace) {
    this.#editor = new RowEditor(workspace.service, () => this.#draw());
  }

  attach(): void {
    const content = element('bulkImportReviewContent');
    followPictures(content);
    const onRow = (name: string, run: (row: number) => void) =>
      UiEvents.onClick(`[data-bulk-import-review-row-${name}]`, (_event, button) =>
        run(Number(button.getAttribute(`data-bulk-import-review-row-${name}`))),
      );
    onRow('edit', (row) => this.#mayChange(row) && this.#edit(row));
    onRow('save', () => this.#save());
    onRow('cancel', () => this.#cancel());
    onRow('delete', (row) => this.#mayChange(row) && this.#delete(row));
    onRow('add', (row) => this.#add(row));
    UiEvents.onClick('#bulkImportLeaveKnownOut', () => {
      const [first] = this.#alike;
      if (first && this.#mayChange(first.rowIndex)) this.#leaveOut([...this.#alike]);
    });
    UiEvents.onClick('#bulkImportTakeBack', () =>
      this.#bringIn(this.#transactions.filter((transaction) => this.#stayingOut.get(transaction) === 'leftOut')),
    );
    element('bulkImportKeepBalance').addEventListener('change', () => this.#compare(this.workspace.session));
    // Scrolling takes a row out of the page and writes it anew.
    content.addEventListener('focusin', ({ target }) => target instanceof HTMLInputElement && this.#editor.attachFields());
    for (const type of ['input', 'change']) content.addEventListener(type, ({ target }) => this.#editor.follow(target as HTMLInputElement));
    content.addEventListener('keydown', (event) => {
      const isField = event.target instanceof HTMLInputElement;
      if (event.key !== 'Enter' || !isField || event.defaultPrevented) return;
      // It would press the button that has the focus next.
      event.preventDefault();
      this.#save();
    });
  }

  /** Nothing may go to the ledger while one row is neither this nor that. */
  get isEditing(): boolean {
    return this.#editor.draft !== null && this.#session === this.workspace.session;
  }

  /** Among thousands of rows it may be far out of view. */
  showEdit(): void {
    if (this.#editor.draft) this.show(this.#editor.draft);
  }

  /** Leaves the row as it was before; false when none is being edited here. */
  cancelEdit(): boolean {
    if (!this.isEditing || this.workspace.session.step !== 'review') return false;
    this.#cancel();
    return true;
  }

  /** What would be uploaded. */
  get transactions(): readonly ReviewTransaction[] {
    return this.#transactions.filter((transaction) => !this.#stayingOut.has(transaction));
  }

  get problemOfOwed(): string {
    return this.#owedField?.problem ?? '';
  }

  get stayingOutCount(): number {
    return this.#stayingOut.size;
  }

  /** The next file begins with the same answer. */
  get #keepsBalance(): boolean {
    return (element('bulkImportKeepBalance') as HTMLInputElement).checked;
  }

  /** Brings a row that can't go to the ledger yet into view. */
  readonly show = ({ index }: ReviewTransaction): void => {
    const list = element('bulkImportReviewList');
    list.scrollTop = Math.max(0, (this.#list?.getRowOffsets()[index - 1] ?? 0) - list.clientHeight / 2);
    requestAnimationFrame(() =>
      list.querySelector<HTMLElement>(`[data-import-review-row="${index}"] button`)?.focus({ preventScroll: true }),
    );
  };

  render(): void {
    const { session } = this.workspace;
    const draft = this.#session === session ? this.#editor.draft : null;
    if (this.#session !== session) {
      [this.#known, this.#owedField] = [new KnownPayments(session), new OwedField()];
      element('bulkImportReviewList').scrollTop = 0;
    }
    this.#session = session;
    const rows = new MappedRows(session);
    const { coming, leftOut } = readReview(session, rows);
    this.#transactions = coming;
    this.#askedAbout = [...coming, ...leftOut].sort((one, other) => one.rowIndex - other.rowIndex);
    this.#fileNotes = getFileNotes(session, rows);
    // Rows above it may have gone since, or the row itself.
    const edited = draft && this.#find(draft.rowIndex);
    this.#editor.draft = edited ? { ...draft, index: edited.index } : null;
    this.#show(session);
    void this.#recognise(session);
  }

  /** What earlier files brought stays out, as soon as the server has said so. */
  async #recognise(session: ImportSession): Promise<void> {
    if (isTourActive() || session.upload !== 'open') return;
    const hasLearnt = await this.#known?.ask(this.workspace.service, this.#askedAbout);
    if (hasLearnt && this.workspace.session === session && session.step === 'review') this.#show(session);
  }

  /** Whoever uploads right after an edit gets no bill twice either. */
  async findNew(transactions: readonly ReviewTransaction[]): Promise<Upload> {
    const [known, askedAbout, owed] = [this.#known, this.#askedAbout, this.#owedField?.entered];
    // If no answer came before, it is asked for once more.
    await known?.ask(this.workspace.service, askedAbout);
    await known?.answered();
    const coming = transactions.filter((transaction) => !known?.findReason(transaction));
    const recognised = known?.recognise(askedAbout, coming) ?? [];
    const leftOut = known?.findLeftOut(askedAbout.filter((transaction) => !this.#transactions.includes(transaction))) ?? [];
    return { coming, recognised, leftOut, keepsBalance: this.#keepsBalance, owed };
  }

  /** A linked bank or another device may have brought some of the payments since the review began. */
  async followLedger(): Promise<void> {
    const { session, service } = this.workspace;
    const mayCompare = () => this.workspace.session === session && session.step === 'review' && session.upload === 'open';
    if (isTourActive() || !mayCompare() || this.#ledger === FinancialState.TRANSACTION.LIST) return;
    this.#ledger = FinancialState.TRANSACTION.LIST;
    await this.#known?.ask(service, this.#askedAbout, true);
    if (!mayCompare()) return;
    this.#compare(session);
    // Whoever types in a row goes on; it is drawn once they are done.
    if (this.isEditing) return;
    const returnFocus = rememberFocus(element('bulkImportReviewContent'));
    this.#draw();
    returnFocus();
  }

  #show(session: ImportSession): void {
    this.#compare(session);
    this.#draw();
  }

  /** Finds which payments are counted already, and says so above the rows. */
  #compare({ upload }: ImportSession): void {
    const isUploaded = upload === 'uploaded';
    this.#ledger = FinancialState.TRANSACTION.LIST;
    this.#known?.keepToldTwice(findBillsToldTwice(this.#transactions));
    this.#stayingOut = new Map(
      this.#transactions.flatMap((transaction) => {
        const reason = this.#known?.findReason(transaction);
        return reason ? [[transaction, reason]] : [];
      }),
    );
    // Once uploaded, all of them stand in the ledger.
    const alike = isUploaded ? [] : this.#transactions.filter((transaction) => this.#known?.looksKnown(transaction));
    this.#alike = new Set(alike);
    this.#owedField?.show(isUploaded ? [] : this.transactions);
    showNotes({
      fileNotes: this.#fileNotes,
      coming: this.transactions,
      stayingOut: this.#stayingOut,
      alike,
      corrections: findCorrections(this.#known?.recognise(this.#askedAbout, this.transactions) ?? []),
      payingLoan: new Set(this.#askedAbout.filter((transaction) => this.#known?.paysLoan(transaction))),
      mayBeCapital: alike.some((transaction) => this.#known?.mayBeCapital(transaction)),
      isUploaded,
      keepsBalance: this.#keepsBalance,
    });
  }

  /** Sums in other currencies stand there as the file has them; what is no sum at all may be of any length. */
  #longestAmount(): number {
    let [most, longest] = [0, 0];
    for (const { pence, amountText } of this.#transactions) {
      if (pence === null) longest = Math.max(longest, amountText.length);
      else most = Math.max(most, pence);
    }
    return Math.max(amountWithSign(most, 'income').length, Math.min(longest, LONGEST_SUM));
  }

  #draw(): void {
    const markup = (index: number) => {
      const transaction = this.#transactions[index];
      if (this.#editor.draft?.rowIndex === transaction.rowIndex) return reviewEditRow(this.#editor.draft);
      const looksLike = this.#alike.has(transaction) ? this.#known?.describe(transaction) : '';
      return reviewTransactionRow(transaction, { looksLike, staysOut: this.#stayingOut.has(transaction) });
    };
    element('bulkImportReviewPanel').style.setProperty('--amount-length', String(this.#longestAmount()));
    const rows = { length: this.#transactions.length, markup };
    if (this.#list) this.#list.update(rows);
    else {
      const empty = { no_data_text: 'No transactions to preview.', no_data_class: 'muted' };
      this.#list = new VirtualList({ rows, scrollId: 'bulkImportReviewList', contentId: 'bulkImportReviewContent', tag: 'div', ...empty });
    }
    this.#editor.attachFields();
  }

  /** Once on its way, nothing that is done here reaches the ledger. */
  #mayChange(row: number): boolean {
    const { upload } = this.workspace.session;
    const uploaded = `Transaction ${this.#find(row)?.index} is in your ledger now. Change or delete it there.`;
    if (upload !== 'open') this.workspace.say(upload === 'uploaded' ? uploaded : 'Wait until the upload is through.', true);
    return upload === 'open';
  }

  #edit(row: number): void {
    // What was typed in another row counts.
    if (this.#hasChanged() && !this.#save()) return;
    const transaction = this.#find(row);
    this.#editor.draft = transaction ? { ...transaction } : null;
    this.#draw();
    this.#editor.field('merchant')?.focus();
  }

  #find(row: number): ReviewTransaction | undefined {
    return this.#transactions.find(({ rowIndex }) => rowIndex === row);
  }

  #hasChanged(): boolean {
    return this.#editor.draft !== null && isEdited(this.#editor.draft, this.#find(this.#editor.draft.rowIndex));
  }

  #cancel(): void {
    const index = this.#editor.draft?.index ?? 1;
    this.#editor.draft = null;
    this.#draw();
    this.#focusRow(index);
  }

  /** The button that was pressed is gone. */
  #focusRow(index: number): void {
    element('bulkImportReviewContent')
      .querySelector<HTMLElement>(`[data-import-review-row="${index}"] button`)
      ?.focus({ preventScroll: true });
  }

  /** False when the row can't be left like this. */
  #save(): boolean {
    const draft = this.#editor.draft;
    if (!draft) return true;
    if (!draft.pence) {
      const field = this.#editor.field('amount');
      if (field) MoneyField.refuse(field, MoneyField.read(field).problem ?? 'Enter an amount above zero.');
      else this.show(draft);
      return false;
    }
    const { index } = draft;
    const before = new Map(this.#transactions.map((transaction) => [transaction.rowIndex, transaction]));
    keepEdit(this.workspace.session, draft, this.#transactions);
    this.#editor.draft = null;
    this.workspace.render();
    const others = this.#transactions.filter((each) => each.index !== index && isEdited(each, before.get(each.rowIndex))).length;
    const text = others === 1 ? ' 1 other that reads alike follows.' : ` ${others} others that read alike follow.`;
    this.#focusRow(index);
    this.workspace.say(`Transaction ${index} edit saved.${others ? text : ''}`);
    return true;
  }

  #leaveOut(known: readonly ReviewTransaction[]): void {
    const items = known.map(({ rowIndex }) => ({ type: 'previewRow' as const, id: rowIndex }));
    const name = known.length === 1 ? `Transaction ${known[0].index}` : `${known.length} transactions`;
    // They were never in the ledger, and what is there stays.
    deleteItems(this.workspace, { items, name, outcome: 'left out' });
    // Pressed twice, Enter would add the first row once more.
    element('bulkImportReviewContent').focus({ preventScroll: true });
  }

  /** Another payment than the one that reads alike. */
  #add(row: number): void {
    const transaction = this.#find(row);
    if (transaction) this.#bringIn([transaction]);
  }

  #bringIn(transactions: readonly ReviewTransaction[]): void {
    const [first, ...others] = transactions;
    if (!first || this.workspace.session.upload !== 'open') return;
    const isAnother = this.#stayingOut.get(first) !== 'leftOut';
    for (const transaction of transactions) this.#known?.takeAsAnother(transaction);
    this.workspace.render();
    this.#focusRow(first.index);
    const which = others.length ? `${transactions.length} transactions` : `Transaction ${first.index}`;
    this.workspace.say(`${which} will be uploaded${isAnother ? ' as another payment' : ''}.`);
  }

  #delete(row: number): void {
    const transaction = this.#find(row);
    if (!transaction) return;
    deleteItems(this.workspace, { items: [{ type: 'previewRow', id: row }], name: `Transaction ${transaction.index}` });
    this.#focusRow(Math.min(transaction.index, this.#transactions.length));
  }
}
