import { Modal } from '#containers/shared-ui/modal';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { html } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import { sendChange } from '#core/state/fresh';
import type { SettingsPanel } from '../../settingsTab';
import { mappingList } from './mappingTemplates';

const listId = 'bankMappingsList';
type Target = 'active' | 'paused' | 'deleted';

/** What Lumeto does by itself with payments of one account, because the user has let it. */
export class MappingsDialog {
  #accountId: string | null = null;
  /** A reading that a newer one has overtaken says nothing any more. */
  #reading = 0;
  #isSaving = false;
  readonly #service: LumetoService;
  readonly #modal = new Modal({ id: 'bankMappingsPopup', closeButtonId: 'bankMappingsClose', fadeMs: 120, onDismiss: () => this.close() });

  constructor(private readonly panel: Pick<SettingsPanel, 'ask' | 'service'>) {
    this.#service = panel.service;
  }

  get isSaving(): boolean {
    return this.#isSaving;
  }

  onInit(): void {
    UiElement.onEvent('bankMappingsRetry', 'click', 'bankMappings', () => this.#load());
    UiElement.onEvent(listId, 'change', 'bankMappings', ({ target }) => {
      const { checked, dataset } = target as HTMLInputElement;
      if (dataset.mappingId) return this.#change(dataset.mappingId, checked ? 'active' : 'paused');
    });
    UiElement.onEvent(listId, 'click', 'bankMappings', ({ target }) => {
      const id = (target as Element).closest<HTMLElement>('.bankMappingDelete')?.dataset.mappingId;
      return id && this.#delete(id);
    });
  }

  open(accountId: string, label: string): void {
    if (this.#isSaving || this.#modal.isOpen) return;
    this.#accountId = accountId;
    write('bankMappingsAccount', label);
    this.#modal.open();
    void this.#load();
  }

  close(): void {
    if (this.#isSaving) return;
    this.#accountId = null;
    this.#reading += 1;
    this.#modal.close();
  }

  /** False when there is nothing to show but the way to try again. */
  async #load(): Promise<boolean> {
    if (this.#accountId === null) return true;
    const reading = (this.#reading += 1);
    this.#say('');
    write(listId, html`<p class="muted">Loading transaction mappings…</p>`);
    const reply = await this.#service.getBankTransactionMappings(this.#accountId).catch(() => null);
    if (reading !== this.#reading) return true;
    write(listId, reply?.success ? mappingList(reply.mappings ?? []) : '');
    if (!reply?.success) this.#say(reply?.message || 'Transaction mappings could not be loaded.', true);
    return reply?.success === true;
  }

  async #delete(id: string): Promise<void> {
    const isSure = await this.panel.ask({
      Eyebrow: 'Transaction Mapping',
      Title: 'Delete this transaction mapping?',
      Text: 'Future matching payments will no longer use it. Existing transactions will not change.',
      Yes: 'Delete',
      No: 'Cancel',
    });
    if (isSure) await this.#change(id, 'deleted');
  }

  async #change(id: string, target: Target): Promise<void> {
    if (this.#isSaving || this.#accountId === null) return;
    this.#setBusy(true);
    this.#say('');
    const send = () =>
      target === 'deleted' ? this.#service.deleteBankTransactionMapping(id) : this.#service.setBankTransactionMappingStatus(id, target);
    const reply = await sendChange(['bankSync'], send).catch(() => null);
    this.#setBusy(false);
    if (reply?.success) {
      write(listId, mappingList(reply.mappings ?? []));
      EventBus.emit('BankSync:Refresh');
    } else {
      const isShown = await this.#load();
      this.#say(reply?.message || `The mapping could not be ${target === 'deleted' ? 'deleted' : 'saved'}. Please try again.`, !isShown);
    }
    const next = document.querySelector<HTMLElement>(`#${listId} .bankMappingStatus[data-mapping-id="${CSS.escape(id)}"]`);
    (next ?? document.getElementById('bankMappingsClose'))?.focus();
  }

  #say(problem: string, canRetry = false): void {
    write('bankMappingsError', problem);
    const retry = document.getElementById('bankMappingsRetry');
    if (retry) retry.hidden = !canRetry;
  }

  #setBusy(isBusy: boolean): void {
    this.#isSaving = isBusy;
    const list = document.getElementById(listId);
    if (list) Object.assign(list, { inert: isBusy, ariaBusy: String(isBusy) });
  }
}
