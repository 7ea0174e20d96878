import { Modal } from '#containers/shared-ui/modal';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import type { SavedMapping } from '#domain/savedMapping';
import { MappingPage } from './canvas/mappingPage';
import { FileIntake } from './intake/fileIntake';
import { applyMapping } from './mappings/applyMapping';
import { ClosingQuestion, type Loss } from './mappings/closingQuestion';
import { MappingPicker } from './mappings/mappingPicker';
import { MappingSaves } from './mappings/mappingSaves';
import { SavedMappings } from './mappings/savedMappings';
import { MerchantPage } from './merchants/merchantPage';
import { PreviewPane } from './preview/previewPane';
import { ReviewPage } from './review/reviewPage';
import { canTravel, recordChange, redoChange, undoChange } from './session/history';
import { startImportSession, type LoadedFile } from './session/loadedFile';
import { getMerchantHeader, getUserConnections } from './session/mappedSources';
import { StepFlow } from './steps/stepFlow';
import { onFirstClick, showBusy, showStep } from './steps/stepPanels';
import { createTourSession, type TourStage } from './tour/tourStages';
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
    fadeMs,
    onDismiss: () => this.#stepBack(),
  });
  readonly #closing = new ClosingQuestion();
  readonly #intake = new FileIntake(this, (name, table, mapping) => this.#load(name, table, mapping), showBusy);
  readonly #mappings = new SavedMappings(this.service);
  readonly #picker = new MappingPicker(this, this.#mappings, (mapping) => this.#intake.openFilePicker(mapping));
  readonly #saves = new MappingSaves(this, this.#mappings);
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
      EventBus.subscribe('Financial:SpendingList', () => void this.#review.followLedger()),
      EventBus.subscribe('Workspace:LeaveWork', () => this.closeModal()),
      EventBus.subscribe('Workspace:FindLoss', (loss) => (loss.isFound ||= this.#modal.isOpen && this.#findLoss('Closing') !== null)),
      EventBus.subscribe('BulkImport:ProductTourStep', ({ stage }) => this.#showTourStage(stage)),
      EventBus.subscribe('BulkImport:ProductTourReset', () => this.#picker.forget()),
    ];
    this.#intake.attach(document.getElementById('bulkImportModal')!, (target) => this.#picker.mappingAt(target));
    for (const part of [this.#mapping, this.#merchants, this.#review, this.#steps, this.#picker, this.#saves, this.#closing]) part.attach();
    this.#columnValues.attach();
    UiEvents.onClick('#bulkImportSavedMappingsClose, #closeBulkImport', () => this.closeModal());
    UiEvents.onClick('.bulkImportBoxDelete', (_event, { dataset }) =>
      this.#delete(dataset.bulkImportDeleteType!, dataset.bulkImportDeleteId!),
    );
    onFirstClick('#bulkImportUpload', () => this.#upload());
    UiEvents.onClick('#bulkImportClear', () => this.clearMapping());
    UiEvents.onClick('#bulkImportUndo', () => this.#travel(undoChange));
    UiEvents.onClick('#bulkImportRedo', () => this.#travel(redoChange));
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#modal.close();
  }

  openModal(): void {
    this.#picker.open();
    this.render();
    this.#modal.open();
    // What is asked of the server may have drawn the cards anew by then.
    requestAnimationFrame(() => this.#picker.focus());
  }

  /** False when there is something to lose and the person wants to keep it. */
  async closeModal(): Promise<boolean> {
    if (!this.#modal.isOpen) return true;
    if (!(await this.#mayLeave('Closing'))) return false;
    this.#modal.close();
    this.session = startImportSession();
    return true;
  }

  /** Asks as long as `step` would take something with it. */
  async #mayLeave(step: string): Promise<boolean> {
    const { session } = this;
    for (let question = this.#findLoss(step); question; question = this.#findLoss(step)) {
      const answer = await this.#closing.ask(question);
      if (answer === 'discard') break;
      if (answer === 'keep' || !(await this.#saves.save()) || this.session !== session) return false;
      if (!this.#saves.isUnsaved(session)) break;
    }
    return true;
  }

  #findLoss(step: string): Loss | null {
    const { session } = this;
    const canSave = this.#saves.isUnsaved(session);
    const hasNothingNew = session.step === 'review' && this.#review.transactions.length === 0;
    // Who goes back to the first page keeps what merchants are called, and their categories.
    const isBegun = session.step !== 'headers' || session.merchants.size > 0;
    const isPending = session.upload !== 'uploaded' && isBegun && !hasNothingNew;
    // The tour's sample is nobody's work.
    if (isTourActive() || (!canSave && !isPending)) return null;
    const saved = session.savedMapping;
    const change = saved && `“Save” changes your mapping “${saved.title}”, “Discard” leaves it as it was.`;
    const next = change ?? 'The next file from this bank is then mapped in one click.';
    if (session.upload === 'uploaded') return { title: 'Save this mapping?', text: `Your payments are in the ledger. ${next}`, canSave };
    const uploading = 'The upload isn’t through yet, and your choices are lost if it fails. ';
    const pending =
      session.upload === 'uploading'
        ? uploading
        : isPending
          ? 'These transactions are not uploaded yet, and the categories you chose for them would be lost. '
          : '';
    const mapping = canSave ? (change ?? `${step} will lose the current mapping changes.`) : '';
    return { title: 'Unsaved progress', text: (pending + mapping).trim(), canSave };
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
    this.#saves.refresh();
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
    const texts = { undone: 'Local CSV mappings restored.', redone: 'Local CSV mappings cleared.' };
    if (this.change(texts, () => this.session.connections.clear())) this.say(texts.redone);
  }

  get #page(): ImportPage {
    return { headers: this.#mapping, categories: this.#merchants, review: this.#review }[this.session.step];
  }

  async #load(name: string, file: LoadedFile, mapping: SavedMapping | null): Promise<boolean> {
    // The dialog that chose the file may have outlived this one.
    if (!this.#modal.isOpen || !(await this.#mayLeave(`Opening ${name}`))) return false;
    this.session = startImportSession(name, file);
    const found = mapping && applyMapping(this.session, mapping);
    this.render();
    // The button that had it is gone.
    document.querySelector<HTMLElement>('.bulkImportHeaderBox > .bulkImportNode')?.focus({ preventScroll: true });
    const loaded = `${file.headers.length} CSV headers loaded.`;
    if (!found) this.say(`${loaded} Drag from a CSV node to a Lumeto attribute.`);
    else if (!getUserConnections(this.session).length) this.say(`${loaded} No saved header mappings matched this CSV.`, true);
    else this.say([loaded, 'Saved mappings applied.', ...found.missing, ...found.leftOut].join(' '), found.missing.length > 0);
    if (file.rowCount > rowsInOneUpload)
      this.say(
        `This file has ${file.rowCount} rows, and one upload may not hold more than about ${rowsInOneUpload}. Consider splitting it.`,
      );
    return true;
  }

  #showTourStage(stage: TourStage): void {
    if (!this.#modal.isOpen) this.openModal();
    this.session = createTourSession(stage);
    this.render();
    document.getElementById('bulkImportMapper')!.scrollTo(0, 0);
  }

  #delete(type: string, id: string): void {
    const deletion = findDeletion(this.session, type, id);
    if (deletion) deleteItems(this, deletion);
  }

  /** Escape leaves first what was begun last. */
  #stepBack(): void {
    if (!this.#saves.closeMenu() && !this.#mapping.dropLine() && !this.#review.cancelEdit()) void this.closeModal();
  }

  #upload(): Promise<void> | void {
    if (this.#review.isEditing) {
      this.#review.showEdit();
      return this.say('Save or cancel the open row edit before uploading.', true);
    }
    return keepFocus(() => uploadReviewTransactions(this, this.#review), 'closeBulkImport');
  }

  #travel(step: typeof undoChange): void {
    const status = step(this.session);
    this.render();
    this.say(status);
  }
}
