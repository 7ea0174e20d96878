import { Modal } from '#containers/shared-ui/modal';
import { UiEvents } from '#core/elements/uiEvents';
import { VirtualList } from '#core/lists/virtualList';
import { html } from '#core/markup';
import { rememberFocus } from '../rememberFocus';
import { formatColumnValue, normaliseCsvValueKey } from '../reading/valueKey';
import type { CsvValue } from '../session/importSession';
import { getHeaderById, getVisibleCsvValues } from '../session/items';
import type { ImportWorkspace } from '../workspace';
import { deleteItems } from './deletions';

/** Above so many values one searches rather than looks. */
const searchedFrom = 12;

const element = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;
const search = () => element<HTMLInputElement>('bulkImportValuePopupSearch');

/** Shows the different values of a column, and takes some out together with their rows. */
export class ColumnValues {
  readonly #modal = new Modal({
    id: 'bulkImportColumnValuePopup',
    closeButtonId: 'bulkImportValuePopupClose',
    fadeMs: 100,
    onDismiss: () => this.close(),
  });
  #headerId = '';
  #shown: readonly CsvValue[] = [];
  readonly #chosen = new Set<string>();
  #list: VirtualList | null = null;

  constructor(private readonly workspace: ImportWorkspace) {}

  attach(): void {
    UiEvents.onClick('.bulkImportBoxView', (_event, { dataset }) => this.#open(dataset.bulkImportViewSource!));
    UiEvents.onClick('#bulkImportValuePopupSelectAll', () => this.#choose(() => this.#shown.forEach(({ id }) => this.#chosen.add(id))));
    UiEvents.onClick('#bulkImportValuePopupDeselect', () => this.#choose(() => this.#chosen.clear()));
    UiEvents.onClick('#bulkImportValuePopupDelete', () => this.#delete());
    search().addEventListener('input', () => this.refresh());
    element('bulkImportValuePopupList').addEventListener('change', ({ target }) => {
      const { checked, dataset } = target as HTMLInputElement;
      this.#choose(() =>
        checked ? this.#chosen.add(dataset.bulkImportValueSelect!) : this.#chosen.delete(dataset.bulkImportValueSelect!),
      );
    });
  }

  close(): void {
    const wasOpen = this.#modal.isOpen;
    this.#modal.close();
    // Whatever was deleted, the button that led here has been drawn anew, and shows only once its box has the focus.
    for (const part of wasOpen ? ['source-node', 'view-source'] : [])
      document.querySelector<HTMLElement>(`[data-bulk-import-${part}="${this.#headerId}"]`)?.focus({ preventScroll: true });
    this.#headerId = '';
  }

  refresh(): void {
    const { session } = this.workspace;
    const header = getHeaderById(session, this.#headerId);
    if (!header) return this.close();
    const values = getVisibleCsvValues(session, header);
    const isSearched = values.length > searchedFrom;
    if (!isSearched) search().value = '';
    const wanted = normaliseCsvValueKey(search().value);
    this.#shown = wanted ? values.filter(({ key }) => key.includes(wanted)) : values;
    element('bulkImportValuePopupTitle').textContent = `${formatColumnValue(header.label)} Values`;
    element('bulkImportValuePopupMeta').textContent = values.length === 1 ? '1 unique value' : `${values.length} unique values`;
    element('bulkImportValuePopupSearchWrap').hidden = !isSearched;
    this.#draw();
  }

  #open(headerId: string): void {
    this.#headerId = headerId;
    this.#chosen.clear();
    search().value = '';
    this.#modal.open();
    this.refresh();
  }

  #choose(change: () => void): void {
    change();
    this.#draw();
  }

  #draw(): void {
    const place = 'bulkImportValuePopupList';
    const rows = { length: this.#shown.length, markup: (index: number) => valueRow(this.#shown[index], this.#chosen) };
    const texts = { no_data_text: 'No values found.', no_data_class: 'muted' };
    const returnFocus = rememberFocus(element(place));
    if (this.#list) this.#list.update(rows);
    else this.#list = new VirtualList({ rows, scrollId: place, contentId: 'bulkImportValuePopupContent', tag: 'div', ...texts });
    returnFocus();
    const disable = (id: string, flag: boolean) => (element<HTMLButtonElement>(id).disabled = flag);
    disable('bulkImportValuePopupSelectAll', this.#shown.length === 0);
    disable('bulkImportValuePopupDeselect', this.#chosen.size === 0);
    disable('bulkImportValuePopupDelete', this.#chosen.size === 0);
  }

  #delete(): void {
    const header = getHeaderById(this.workspace.session, this.#headerId);
    const chosen = header?.values.filter(({ id }) => this.#chosen.has(id)) ?? [];
    const name = chosen.length === 1 ? `${chosen[0].label} value` : `${chosen.length} values`;
    deleteItems(this.workspace, { items: chosen.map(({ id }) => ({ type: 'csvValue', id })), name });
    this.#chosen.clear();
    this.refresh();
    // The button itself can't keep the focus while nothing is chosen.
    if (this.#modal.isOpen) element('bulkImportValuePopupClose').focus();
  }
}

function valueRow({ id, label, key }: CsvValue, chosen: ReadonlySet<string>) {
  const text = formatColumnValue(label);
  return html`<label class="bulkImportValueRow" data-bulk-import-value-row="${id}" data-bulk-import-value-search="${key}">
    <input
      class="checkbox"
      type="checkbox"
      data-bulk-import-value-select="${id}"
      aria-label="Select ${text}"
      ${chosen.has(id) ? 'checked' : ''}
    /><span>${text}</span>
  </label>`;
}
