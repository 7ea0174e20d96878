import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { html } from '#core/markup';
import type { SavedMapping } from '#domain/savedMapping';
import { rememberFocus } from '../rememberFocus';
import type { ImportWorkspace } from '../workspace';
import { mappingCard, mappingPlaceholder } from './mappingCards';
import type { SavedMappings } from './savedMappings';

const pageSize = 3;

const element = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;

/** What there is to begin with: a mapping from an earlier month, or a new one. */
export class MappingPicker {
  #page = 0;
  #hasFailed = false;

  constructor(
    private readonly workspace: Pick<ImportWorkspace, 'say'>,
    private readonly mappings: SavedMappings,
    private readonly chooseFile: (mapping: SavedMapping | null) => void,
  ) {}

  attach(): void {
    UiEvents.onClick('[data-bulk-import-saved-mapping]', (_event, { dataset }) => {
      const mapping = this.#find(dataset.bulkImportSavedMapping);
      if (mapping) this.chooseFile(mapping);
    });
    UiEvents.onClick('[data-bulk-import-saved-mapping-delete]', ({ detail }, { dataset }) => {
      // By the second click of a double one, the next card may have moved under the pointer.
      if (detail <= 1) void this.#delete(dataset.bulkImportSavedMappingDelete);
    });
    UiEvents.onClick('[data-bulk-import-saved-mapping-new], #bulkImportSavedMappingsNew', () => this.chooseFile(null));
    UiEvents.onClick('#bulkImportSavedMappingsPrevious', (_event, button) => this.#turn(-1, button as HTMLButtonElement));
    UiEvents.onClick('#bulkImportSavedMappingsNext', (_event, button) => this.#turn(1, button as HTMLButtonElement));
    UiEvents.onClick('#bulkImportSavedMappingsRetry', () => this.#read());
  }

  /** What is known at once, and what the server says as soon as it does. */
  open(): void {
    this.#page = 0;
    this.render();
    void this.#read();
  }

  /** They were the tour's. */
  forget(): void {
    this.mappings.list = [];
    this.render();
  }

  /** The one whose card the element belongs to. */
  mappingAt(target: Element): SavedMapping | null {
    return this.#find(target.closest<HTMLElement>('.bulkImportMappingCard')?.dataset.mapping) ?? null;
  }

  focus(): void {
    element('bulkImportSavedMappingsGrid').querySelector<HTMLElement>('button:not([tabindex])')?.focus({ preventScroll: true });
  }

  render(): void {
    const { list } = this.mappings;
    const pages = Math.max(1, Math.ceil(list.length / pageSize));
    this.#page = Math.min(Math.max(this.#page, 0), pages - 1);
    const shown = list.slice(this.#page * pageSize, (this.#page + 1) * pageSize);
    const returnFocus = rememberFocus(element('bulkImportSavedMappingsGrid'));
    const placeholder = shown.length < pageSize ? mappingPlaceholder(shown.length === 0) : '';
    write('bulkImportSavedMappingsGrid', html`${shown.map(mappingCard)}${placeholder}`);
    returnFocus();
    element('bulkImportSavedMappingsNew').hidden = list.length < pageSize;
    element('bulkImportSavedMappingsProblem').hidden = !this.#hasFailed;
    element('bulkImportSavedMappingsPages').hidden = pages === 1;
    element('bulkImportSavedMappingsPageIndicator').textContent = `${this.#page + 1} / ${pages}`;
    element<HTMLButtonElement>('bulkImportSavedMappingsPrevious').disabled = this.#page === 0;
    element<HTMLButtonElement>('bulkImportSavedMappingsNext').disabled = this.#page === pages - 1;
  }

  async #read(): Promise<void> {
    this.#hasFailed = !(await this.mappings.read());
    this.render();
  }

  #turn(by: number, button: HTMLButtonElement): void {
    this.#page += by;
    this.render();
    // At either end the button that had it can't be pressed any more.
    if (button.disabled) this.focus();
  }

  async #delete(id: string | undefined): Promise<void> {
    const mapping = this.#find(id);
    if (!mapping) return;
    const isDone = await this.mappings.delete(mapping.id);
    this.workspace.say(isDone ? 'Mapping deleted.' : 'Mapping could not be deleted.', !isDone);
    if (!isDone) return;
    this.render();
    // The button that had it is gone.
    this.focus();
  }

  #find(id: string | undefined): SavedMapping | undefined {
    return this.mappings.list.find((mapping) => mapping.id === id);
  }
}
