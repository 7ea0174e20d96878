import { Question } from '#containers/settings/question';
import { Modal } from '#containers/shared-ui/modal';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { MappingPage } from './canvas/mappingPage';
import { FileIntake } from './intake/fileIntake';
import { renderFilePicker } from './intake/filePicker';
import { MerchantPage } from './merchants/merchantPage';
import { PreviewPane } from './preview/previewPane';
import type { CsvTable } from './reading/csvColumns';
import { ReviewPage } from './review/reviewPage';
import { canTravel, recordChange, redoChange, undoChange } from './session/history';
import { startImportSession } from './session/loadedFile';
import { getMerchantHeader, getUserConnections } from './session/mappedSources';
import { StepFlow } from './steps/stepFlow';
import { showBusy, showStep } from './steps/stepPanels';
import { uploadReviewTransactions } from './upload/upload';
import { ColumnValues } from './values/columnValues';
import { deleteItems, findDeletion } from './values/deletions';
import type { ImportPage, ImportWorkspace } from './workspace';

const fadeMs = 100;
/** As many as usually fit into one request. */
const rowsInOneUpload = 18_000;

/** Where a bank's file becomes payments in the ledger: map its columns, name its merchants, review, upload. */
export class BulkImport extends Container implements ImportWorkspace {
  static override readonly containerId = 'BulkImport';

  readonly service = new LumetoService();
  session = startImportSession();
  readonly #modal = new Modal({
    id: 'bulkImportModal',
    firstFocusId: 'bulkImportSavedMappingsClose',
    fadeMs,
    onDismiss: () => this.#stepBack(),
  });
  readonly #closeConfirm = new Question('bulkImportCloseConfirm', 'bulkImportCloseDiscard', 'bulkImportCloseKeep');
  readonly #intake = new FileIntake(this, (name, table) => this.#load(name, table), showBusy);
  readonly #mapping = new MappingPage(this);
  readonly #merchants = new MerchantPage(this);
  readonly #review = new ReviewPage(this);
  readonly #steps = new StepFlow(this, this.#merchants);
  readonly #preview = new PreviewPane(this);
  readonly #columnValues = new ColumnValues(this);
  #subscriptions: Remover[] = [];

  override onInit(): void {
    this.#subscriptions = [
      EventBus.subscribe('BulkImport:Open', () => this.openModal()),
      EventBus.subscribe('BulkImport:Close', () => this.closeModal()),
    ];
    this.#intake.attach(document.getElementById('bulkImportModal')!);
    for (const part of [this.#mapping, this.#merchants, this.#review, this.#steps]) part.attach();
    this.#columnValues.attach();
    UiEvents.onClick('[data-bulk-import-saved-mapping-new]', () => this.#intake.openFilePicker());
    UiEvents.onClick('#bulkImportSavedMappingsClose, #closeBulkImport', () => this.closeModal());
    UiEvents.onClick('.bulkImportBoxDelete', (_event, { dataset }) =>
      this.#delete(dataset.bulkImportDeleteType!, dataset.bulkImportDeleteId!),
    );
    UiEvents.onClick('#bulkImportUpload', () => this.#upload());
    UiEvents.onClick('#bulkImportClear', () => this.clearMapping());
    UiEvents.onClick('#bulkImportUndo', () => this.#travel(undoChange));
    UiEvents.onClick('#bulkImportRedo', () => this.#travel(redoChange));
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#modal.close();
  }

  openModal(): void {
    renderFilePicker();
    this.render();
    this.#modal.open();
  }

  /** False when there is something to lose and the person wants to keep it. */
  async closeModal(): Promise<boolean> {
    if (!this.#modal.isOpen) return true;
    const { session } = this;
    const losesWork = session.upload === 'open' && getUserConnections(session).length > 0;
    if (losesWork && !(await this.#closeConfirm.ask())) return false;
    this.#modal.close();
    this.session = startImportSession();
    return true;
  }

  render(): void {
    const { session } = this;
    // Without the column that names the merchants there is nothing to go on with.
    if (session.step !== 'headers' && !getMerchantHeader(session)) session.step = 'headers';
    showStep(session);
    this.#page.render();
    this.refresh();
  }

  refresh(): void {
    const { session } = this;
    UiElement.getId<HTMLButtonElement>('bulkImportUndo').el!.disabled = !canTravel(session, session.undoStack);
    UiElement.getId<HTMLButtonElement>('bulkImportRedo').el!.disabled = !canTravel(session, session.redoStack);
    const upload = document.getElementById('bulkImportUpload') as HTMLButtonElement;
    upload.disabled = session.upload !== 'open';
    upload.textContent = { open: 'Upload', uploading: 'Uploading...', uploaded: 'Uploaded' }[session.upload];
    this.#preview.schedule();
  }

  change(texts: { undone: string; redone: string }, run: () => void): boolean {
    const hasChanged = recordChange(this.session, texts, run);
    this.render();
    return hasChanged;
  }

  say(message: string, isError = false): void {
    if (!message.trim()) return;
    const title = isError ? 'Check Bulk Import' : 'Bulk Import';
    EventBus.emit('Notification:Show', { eyebrow: 'Bulk Import', title, message: message.trim(), tone: isError ? 'error' : 'info' });
  }

  /** Takes all lines away; what merchants are called stays. */
  clearMapping(): void {
    const { session } = this;
    session.step = 'headers';
    const texts = { undone: 'Local CSV mappings restored.', redone: 'Local CSV mappings cleared.' };
    if (this.change(texts, () => session.connections.clear())) this.say(texts.redone);
  }

  get #page(): ImportPage {
    return { headers: this.#mapping, categories: this.#merchants, review: this.#review }[this.session.step];
  }

  #load(name: string, table: CsvTable): void {
    this.session = startImportSession(name, table);
    this.render();
    // The button that had it is gone.
    document.querySelector<HTMLElement>('.bulkImportHeaderBox > .bulkImportNode')?.focus({ preventScroll: true });
    this.say(`${table.headers.length} CSV headers loaded. Drag from a CSV node to a Lumeto attribute.`);
    if (table.rowCount > rowsInOneUpload)
      this.say(
        `This file has ${table.rowCount} rows, and one upload may not hold more than about ${rowsInOneUpload}. Consider splitting it.`,
      );
  }

  #delete(type: string, id: string): void {
    const deletion = findDeletion(this.session, type, id);
    if (deletion) deleteItems(this, deletion);
  }

  /** Escape leaves first what was begun last. */
  #stepBack(): void {
    if (!this.#mapping.dropLine() && !this.#review.cancelEdit()) void this.closeModal();
  }

  #upload(): Promise<void> | void {
    if (this.#review.isEditing) return this.say('Save or cancel the open row edit before uploading.', true);
    return uploadReviewTransactions(this, this.#review);
  }

  #travel(step: typeof undoChange): void {
    const status = step(this.session);
    this.render();
    this.say(status);
  }
}
