import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { ringInRed } from '#core/elements/warningRing';
import { VirtualList } from '#core/lists/virtualList';
import { wasNameMarkup } from '#core/markup';
import { MerchantResolver, type MerchantSuggestion } from '#core/merchants/merchantResolver';
import { followPictures } from '#core/merchants/suggestionTemplates';
import { normaliseCsvValueKey } from '../reading/valueKey';
import { rememberFocus } from '../rememberFocus';
import { MappedRows } from '../rows/mappedRows';
import { getMerchantGroups, type MerchantGroup, type MissingCategory } from '../rows/merchantGroups';
import type { LedgerMode } from '../session/attributes';
import { recordChange } from '../session/history';
import type { CsvValue } from '../session/importSession';
import { getImportRegions } from '../session/labels';
import { getMerchantHeader } from '../session/mappedSources';
import {
  changeMerchantChoice,
  getMerchantValueOriginalName,
  getValidCategory,
  setMerchantCategoryValue,
  shareCategories,
} from '../session/merchantChoices';
import { forgetOwn } from '../review/keepEdit';
import { deleteItems } from '../values/deletions';
import type { ImportPage, ImportWorkspace } from '../workspace';
import { isNamedAsBefore, merchantIcon, merchantRow } from './merchantTemplates';
import { resolveMerchants } from './resolution';

const element = (id: string) => document.getElementById(id)!;
const count = (amount: number, one: string, many: string) => `${amount} ${amount === 1 ? one : many}`;

function categoryField(id: string, mode: LedgerMode): HTMLElement | null {
  return document.querySelector(`[data-bulk-import-category-input="${CSS.escape(id)}"][data-bulk-import-category-mode="${mode}"]`);
}

/** Where the merchants of a file get the names and categories that the ledger knows them by. */
export class MerchantPage implements ImportPage {
  readonly #resolver: MerchantResolver;
  #groups: MerchantGroup[] = [];
  #list: VirtualList | null = null;
  /** The merchant whose name is being typed: also while the text passes another one's name. */
  #named: MerchantGroup | null = null;

  constructor(private readonly workspace: ImportWorkspace) {
    this.#resolver = new MerchantResolver(workspace.service);
  }

  attach(): void {
    const list = element('bulkImportHeaderList');
    followPictures(list);
    list.addEventListener('focusin', ({ target }) => this.#startNaming(target as HTMLInputElement));
    list.addEventListener('input', ({ target }) => this.#name(target as HTMLInputElement));
    list.addEventListener('focusout', ({ target }) => this.#endNaming(target as HTMLElement));
    list.addEventListener('change', ({ target }) => this.#categorise(target as HTMLInputElement));
    UiEvents.onClick('[data-bulk-import-merchant-delete]', (_event, { dataset }) => this.#delete(dataset.bulkImportMerchantDelete!));
  }

  async resolveMerchants(): Promise<string> {
    return resolveMerchants(this.workspace);
  }

  render(): void {
    const { session } = this.workspace;
    this.#groups = getMerchantGroups(session, new MappedRows(session));
    const entries = this.#groups.reduce((sum, { modes }) => sum + Math.max(1, modes.length), 0);
    element('bulkImportTitle').textContent = 'Merchant Values';
    const header = getMerchantHeader(session)?.label ?? 'Merchant';
    element('bulkImportHeaderCount').textContent = `${header} · ${count(this.#groups.length, 'entry', 'entries')}`;
    element('bulkImportTargetTitle').textContent = 'Category Headers';
    element('bulkImportTargetMeta').textContent = count(entries, 'fixed header', 'fixed headers');
    const rows = { length: this.#groups.length, markup: (index: number) => merchantRow(session, this.#groups[index]) };
    const returnFocus = rememberFocus(element('bulkImportHeaderList'));
    if (this.#list) {
      this.#list.update(rows);
      return returnFocus();
    }
    this.#list = new VirtualList({
      rows,
      scrollId: 'bulkImportMapper',
      contentId: 'bulkImportHeaderList',
      tag: 'div',
      no_data_text: 'No merchant values found.',
      no_data_class: 'muted',
    });
  }

  /** Brings a merchant without a category into view. */
  showMissing({ group, mode }: MissingCategory): void {
    const index = this.#groups.findIndex(({ name }) => name === group.name);
    const mapper = element('bulkImportMapper');
    mapper.scrollTop = Math.max(0, (this.#list?.getRowOffsets()[index] ?? 0) - mapper.clientHeight / 2);
    requestAnimationFrame(() => {
      const field = categoryField(group.values[0].id, mode);
      if (!field) return;
      ringInRed(field);
      field.focus({ preventScroll: true });
    });
  }

  #groupOf(id = ''): MerchantGroup | undefined {
    return this.#groups.find(({ values }) => values[0].id === id);
  }

  #startNaming(field: HTMLInputElement): void {
    const group = this.#groupOf(field.dataset.bulkImportMerchantInput);
    if (!group) return;
    this.#named = group;
    const regions = getImportRegions(this.workspace.session);
    this.#resolver.attach({
      input: field,
      delay: 90,
      regions,
      resolveRegion: () => regions[0],
      includeOtherRegions: regions.length > 1,
      groupLimits: { otherRegionLimit: regions.length - 1 },
      onSelect: (suggestion) => this.#chooseMerchant(group, suggestion),
    });
  }

  #name(field: HTMLInputElement): void {
    const group = this.#named;
    if (!group || group.values[0].id !== field.dataset.bulkImportMerchantInput) return;
    const { session } = this.workspace;
    const name = field.value.trim();
    for (const value of group.values) changeMerchantChoice(session, value, { name, hash: '' });
    forgetOwn(session, group.values, 'merchant', 'merchantHash');
    const originalName = getMerchantValueOriginalName(group.values[0]);
    group.name = name || originalName;
    // The field stays: the rest of its row follows by hand.
    const row = new UiElement(field.closest<HTMLElement>('.bulkImportMerchantRow'));
    row.query('.bulkImportMerchantIcon').html(merchantIcon(session, group));
    const hint = row.query('small');
    hint.html(wasNameMarkup({ originalName }));
    hint.el!.hidden = isNamedAsBefore(group);
  }

  #endNaming(field: HTMLElement): void {
    if (!field.dataset.bulkImportMerchantInput || !this.#named) return;
    const { values } = this.#named;
    shareCategories(this.workspace.session, [...this.#findNamesakes(this.#named), ...values]);
    this.#named = null;
    // Merchants that go by one name now become one line, once whatever took the focus has had its click.
    setTimeout(() => !this.#named && this.workspace.session.step === 'categories' && this.render(), 200);
  }

  /** Texts of other lines that go by the same name now. */
  #findNamesakes(named: MerchantGroup): CsvValue[] {
    const key = normaliseCsvValueKey(named.name);
    return this.#groups.flatMap((group) => (group !== named && normaliseCsvValueKey(group.name) === key ? group.values : []));
  }

  #chooseMerchant(group: MerchantGroup, suggestion: MerchantSuggestion): void {
    const { session } = this.workspace;
    const known = this.#resolver.getLocalMerchant(suggestion.name, suggestion.region);
    const category = suggestion.category || known.category || '';
    const changes = { name: suggestion.name, hash: suggestion.hash || (known.hash ?? ''), category, categories: {} };
    recordChange(session, { undone: 'Merchant suggestion mapping undone.', redone: 'Merchant suggestion mapped.' }, () => {
      for (const value of group.values) changeMerchantChoice(session, value, changes);
      forgetOwn(session, group.values, 'merchant', 'merchantHash', 'category');
      group.name = suggestion.name;
      shareCategories(session, [...group.values, ...this.#findNamesakes(group)]);
    });
    this.workspace.refresh();
    this.render();
    const matched = group.modes.map((mode) => getValidCategory(category, mode)).find(Boolean);
    const text = matched ? `${suggestion.name} matched to ${matched}.` : `${suggestion.name} selected. Choose a category if needed.`;
    this.workspace.say(text);
  }

  #categorise({ dataset, value: category }: HTMLInputElement): void {
    const group = this.#groupOf(dataset.bulkImportCategoryInput);
    if (!group) return;
    const mode = dataset.bulkImportCategoryMode as LedgerMode;
    for (const value of group.values) setMerchantCategoryValue(this.workspace.session, value, mode, category);
    forgetOwn(this.workspace.session, group.values, 'category');
    this.render();
    categoryField(group.values[0].id, mode)?.focus({ preventScroll: true });
  }

  #delete(id: string): void {
    const index = this.#groups.findIndex(({ values }) => values[0].id === id);
    if (index < 0) return;
    const { name, values } = this.#groups[index];
    deleteItems(this.workspace, { items: values.map((value) => ({ type: 'csvValue', id: value.id })), name: `${name} merchant value` });
    const next = this.#groups[Math.min(index, this.#groups.length - 1)]?.values[0].id;
    document.querySelector<HTMLElement>(`[data-bulk-import-merchant-delete="${next}"]`)?.focus({ preventScroll: true });
  }
}
