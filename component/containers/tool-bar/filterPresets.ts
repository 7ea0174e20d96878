import { LOST } from '#core/service/lostAnswer';
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { showLedger } from '#containers/transaction/views/showLedger';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { readFresh, sendChange } from '#core/state/fresh';
import type { FilterPreset, PresetsReply } from '#domain/ledger/replies';
import type { ApiReply } from '#domain/reply';
import { applyFilters, captureFilters, type PresetFilters } from './presetFilters';

declare module '#core/eventBus' {
  interface Topics {
    /** The tour's copy of the workspace, to be written into. */
    'ToolBar:ProductTourCapture': { filters?: PresetFilters };
    'ToolBar:ProductTourRestore': PresetFilters | undefined;
  }
}

const usualStatus = 'Save or apply filter presets.';
const longestName = 80;
const passingMs = 2200;
const buttons = ['filterPresetApply', 'filterPresetSave', 'filterPresetDelete'] as const;

/** Views of the ledger that the user keeps under a name, on every device. */
export class FilterPresets {
  #presets: FilterPreset[] = [];
  #isReading = false;
  #isOutdated = false;
  #isBusy = false;
  /** New ones that got no answer, by their names: sent again, each is still the same preset. */
  readonly #unconfirmed = new Map<string, string>();
  #statusTimer = 0;

  constructor(private readonly service = new LumetoService()) {
    EventBus.subscribe('ToolBar:ProductTourCapture', (snapshot) => void (snapshot.filters = captureFilters()));
    EventBus.subscribe('ToolBar:ProductTourRestore', (filters) => filters && applyFilters(filters));
    EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
      if (resources.includes('filterPresets')) void this.refresh({ silent: true });
    });
  }

  attachListeners(): void {
    UiEvents.onClick('#filterPresetApply', () => this.#apply());
    UiEvents.onClick('#filterPresetSave', () => keepFocus(() => this.#save()));
    UiEvents.onClick('#filterPresetDelete', () => keepFocus(() => this.#delete(), 'filterPresetName'));
    UiElement.onEvent('filterPresetName', 'input', 'presetButtons', () => this.#followChoice());
    UiElement.onEvent('filterPresetName', 'keydown', 'savePreset', () => this.#save(), { key: 'Enter' });
    UiElement.onEvent('filterPresetSelect', 'change', 'choosePreset', () => {
      UiElement.getId('filterPresetName').value(this.#chosen?.name ?? '');
      this.#followChoice();
    });
    this.#render();
  }

  /** Other devices change the list too. */
  async refresh({ silent = false } = {}): Promise<void> {
    if (this.#isReading) {
      this.#isOutdated = true;
      return;
    }
    this.#isReading = true;
    this.#isOutdated = false;
    if (!silent) this.#say('Loading presets...');
    const reply = await readFresh(['filterPresets'], () => this.service.getTransactionFilterPresets()).catch((failure) =>
      this.#note('load', failure),
    );
    this.#isReading = false;
    // More has changed while it was read.
    if (this.#isOutdated) return this.refresh({ silent });
    if (!reply?.success) return this.#say('Preset options could not be loaded.');
    const before = this.#chosen?.name;
    this.#take(reply);
    // Otherwise the next "Save" would give it back its old name.
    if (this.#chosen && this.#name === before) UiElement.getId('filterPresetName').value(this.#chosen.name);
    // The preset that Save would replace may have been deleted or renamed elsewhere.
    if (!silent || this.#chosen?.name !== before) this.#followChoice();
  }

  get #select(): CustomSelect | null {
    return document.querySelector<CustomSelect>('custom-select#filterPresetSelect');
  }

  get #chosen(): FilterPreset | undefined {
    const id = this.#select?.value;
    return id ? this.#presets.find((preset) => String(preset.id) === id) : undefined;
  }

  get #name(): string {
    return (UiElement.getValue('filterPresetName') ?? '').trim().slice(0, longestName);
  }

  #take({ presets }: Partial<PresetsReply>, chosen = this.#select?.value): void {
    this.#presets = Array.isArray(presets) ? presets : [];
    this.#render(chosen);
  }

  #render(chosen: unknown = ''): void {
    const select = this.#select;
    if (!select) return;
    const isListed = this.#presets.some(({ id }) => String(id) === String(chosen));
    select.replaceChildren();
    new UiElement(select)
      .addOptions([{ text: 'Choose preset', value: '' }, ...this.#presets.map(({ id, name }) => ({ text: name, value: id }))])
      .value(isListed ? String(chosen) : '');
    this.#syncButtons();
  }

  /** Saving with a preset chosen replaces it, under whatever name: that has to be known beforehand. */
  #followChoice(): void {
    this.#syncButtons();
    this.#say(this.#chosen ? `Save replaces “${this.#chosen.name}”.` : usualStatus);
  }

  #syncButtons(): void {
    const isPossible = { filterPresetApply: this.#chosen, filterPresetSave: this.#name, filterPresetDelete: this.#chosen };
    for (const id of buttons) {
      const button = document.querySelector<HTMLButtonElement>(`#${id}`);
      if (button) button.disabled = this.#isBusy || !isPossible[id];
    }
  }

  #apply(): void {
    if (!this.#chosen) return this.#say('Choose a preset to apply.');
    showLedger();
    applyFilters(this.#chosen.filters);
    this.#say('Preset applied.');
  }

  async #save(): Promise<void> {
    if (this.#isBusy) return;
    if (!this.#name) {
      this.#syncButtons();
      return this.#say('Name the preset before saving.');
    }
    const name = this.#name;
    const key = this.#unconfirmed.get(name) ?? crypto.randomUUID();
    const body = { filters: captureFilters(), name, ...(this.#chosen ? { id: this.#chosen.id } : { key }) };
    const reply = await this.#send('save', 'Saving preset...', () => this.service.saveTransactionFilterPreset(body));
    if (!reply) {
      this.#unconfirmed.set(name, key);
      return this.#awaitNews();
    }
    this.#unconfirmed.delete(name);
    if (!reply.success) return this.#say(`Preset could not be saved. ${reply.message ?? ''}`);
    this.#take(reply, String(reply.preset?.id ?? ''));
    this.#say('Preset saved.');
  }

  async #delete(): Promise<void> {
    const chosen = this.#chosen;
    if (!chosen) return this.#say('Choose a preset to delete.');
    const reply = await this.#send('delete', 'Deleting preset...', () => this.service.deleteTransactionFilterPreset(chosen.id));
    if (!reply) return this.#awaitNews();
    if (!reply.success) return this.#say(`Preset could not be deleted. ${reply.message ?? ''}`);
    UiElement.getId('filterPresetName').value('');
    this.#take(reply, '');
    this.#say('Preset deleted.');
    this.#statusTimer = window.setTimeout(() => this.#followChoice(), passingMs);
  }

  /** Whether the change was made, the list will tell. */
  #awaitNews(): void {
    this.#say(LOST);
    void this.refresh({ silent: true });
  }

  /** One change at a time; null when it got no answer. */
  async #send<Reply extends ApiReply>(what: string, status: string, ask: () => Promise<Reply>): Promise<Reply | null> {
    if (this.#isBusy) return null;
    this.#isBusy = true;
    this.#syncButtons();
    this.#say(status);
    const reply = await sendChange(['filterPresets'], ask).catch((failure) => this.#note(what, failure));
    this.#isBusy = false;
    this.#syncButtons();
    return reply;
  }

  #note(what: string, failure: unknown): null {
    console.warn(`Unable to ${what} filter preset${what === 'load' ? 's' : ''}.`, failure);
    return null;
  }

  #say(text: string): void {
    window.clearTimeout(this.#statusTimer);
    if (document.getElementById('filterPresetStatus')) UiElement.getId('filterPresetStatus').text(text.trim());
  }
}
