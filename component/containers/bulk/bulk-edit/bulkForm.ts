import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { UserState } from '#core/state/userState';
import type { BulkLedger, BulkUpdates } from '#domain/ledger/bulk';
import type { BulkEditSeed } from '../bulkTopics';
import { fieldOptions } from './fieldOptions';
import { actionOptions, ledgerOptions, scopeOptions, type BulkChange, type BulkRule, type BulkScope } from './rule';

const nameCopy: Partial<Record<BulkLedger, string>> = { Spending: 'merchant', Income: 'source' };

/** The columns that each ledger has; a credit movement is nothing but its card. */
const columns: Record<BulkLedger, readonly string[]> = {
  Spending: ['Name', 'Category', 'Card', 'Region'],
  Income: ['Name', 'Category', 'Region'],
  CreditRepay: ['Card'],
};
const allColumns = columns.Spending;

const byId = (id: string) => document.getElementById(id);
const select = (name: string) => byId(`bulkEdit${name}`) as CustomSelect;
const input = (name: string) => byId(`bulkEdit${name}`) as HTMLInputElement;
const valueOf = (name: string) => String(select(name).value ?? '');

/** Nobody confirms a deletion that they don't see. */
const fieldIds = () =>
  Array.from(document.querySelectorAll('#bulkEditModal :is(input:not([type=checkbox]), custom-select, custom-date)[id]'), ({ id }) => id);

/** The fields that say which rows are meant, and what is to become of them. */
export class BulkForm {
  constructor(
    private readonly merchants: MerchantResolver,
    private readonly onChange: () => void,
  ) {}

  get ledger(): BulkLedger {
    return (valueOf('Ledger') as BulkLedger) || 'Spending';
  }

  attach(): void {
    fill('Scope', scopeOptions, 'allTransactions');
    fill('Ledger', ledgerOptions, 'Spending');
    fill('Action', actionOptions, 'update');
    UiElement.onEvent('bulkEditLedger', 'change', 'bulkEditLedger', () => this.#switchLedger());
    for (const id of ['bulkEditScope', 'bulkEditAction']) UiElement.onEvent(id, 'change', 'bulkEditRows', () => this.#configure(false));
    for (const type of ['input', 'change'] as const) UiElement.onEvent('bulkEditModal', type, `bulkEdit:${type}`, () => this.#note());
    const scope = { resolveRegion: () => valueOf('CurrentRegion'), includeOtherRegions: false };
    this.merchants.attach({ input: 'bulkEditCurrentName', ...scope, onSelect: () => this.#note() });
    this.merchants.attach({ input: 'bulkEditNewName', ...scope, onSelect: (suggestion) => this.#follow(suggestion) });
  }

  /** Back to all spending of the user's own region, or to what the seed names. */
  reset(seed?: BulkEditSeed): void {
    for (const name of ['StartDate', 'EndDate']) input(name).value = '';
    select('Scope').value = 'allTransactions';
    select('Action').value = 'update';
    const meant = readSeed(seed);
    select('Ledger').value = meant?.ledger ?? 'Spending';
    this.#configure(true);
    if (!meant) return;
    if (meant.ledger === 'CreditRepay') offer('CurrentCard', 'Any card', fieldOptions(meant.ledger).currentCard, meant.name);
    else input('CurrentName').value = meant.name;
    this.#note();
  }

  read(): FieldValues {
    return readFields(fieldIds());
  }

  /** What is on offer in some fields follows from others. */
  putBack(values: FieldValues): void {
    for (const isReset of [true, false]) {
      fillFields(values);
      this.#configure(isReset);
    }
  }

  readRule(): BulkRule {
    return {
      ledger: this.ledger,
      scope: valueOf('Scope') as BulkScope,
      start: input('StartDate').value,
      end: input('EndDate').value,
      hasFaultyDate: ['StartDate', 'EndDate'].some((name) => input(name).matches(':invalid')),
      name: input('CurrentName').value,
      category: valueOf('CurrentCategory'),
      card: valueOf('CurrentCard'),
      region: valueOf('CurrentRegion'),
    };
  }

  readChange(): BulkChange {
    const operation = valueOf('Action') as BulkChange['operation'];
    if (operation === 'delete') return { operation, updates: {} };
    const fields = columns[this.ledger].map((column) => [column.toLowerCase(), String(select(`New${column}`).value).trim()]);
    return { operation, updates: Object.fromEntries(fields.filter(([, value]) => value !== '')) as BulkUpdates };
  }

  #note(): void {
    for (const column of allColumns.slice(1)) {
      select(`Current${column}`).classList.toggle('is-first', valueOf(`Current${column}`) === '');
      select(`New${column}`).classList.toggle('is-first', valueOf(`New${column}`) === '');
      select(`New${column}`).classList.toggle('is-set', valueOf(`New${column}`) !== '');
    }
    this.onChange();
  }

  #switchLedger(): void {
    this.#configure(true);
    const sections = document.querySelectorAll('.bulkEditSelectionSection, .bulkEditChangeSection');
    for (const section of sections) new UiElement(section).animate({ opacity: [0, 1] }, { duration: 210, easing: 'ease-out' });
  }

  /** Shows what the chosen ledger, scope and action need, and offers what there is. */
  #configure(isReset: boolean): void {
    const { ledger } = this;
    const isUpdate = valueOf('Action') !== 'delete';
    for (const column of allColumns) {
      byId(`bulkEditCurrent${column}Row`)!.hidden = !columns[ledger].includes(column);
      byId(`bulkEditNew${column}Row`)!.hidden = !isUpdate || !columns[ledger].includes(column);
    }
    byId('bulkEditDateRangeRow')!.hidden = valueOf('Scope') !== 'dateRange';
    byId('bulkDeleteWarning')!.hidden = isUpdate;
    byId('bulkEditDialog')!.dataset.ledger = ledger;
    byId('bulkEditSubmit')!.textContent = isUpdate ? 'Apply Bulk Edit' : 'Delete Selected';
    this.#nameFields(ledger, isReset);
    this.#offerValues(ledger, isReset);
    this.#note();
  }

  #nameFields(ledger: BulkLedger, isReset: boolean): void {
    const what = nameCopy[ledger] ?? '';
    byId('bulkEditCurrentNameLabel')!.textContent = `Current ${what}`;
    byId('bulkEditNewNameLabel')!.textContent = `New ${what}`;
    input('CurrentName').placeholder = `Exact current ${what}`;
    input('NewName').placeholder = `Leave blank to keep the current ${what}`;
    for (const field of [input('CurrentName'), input('NewName')]) {
      this.merchants.clearLookup(field);
      if (isReset) field.value = '';
    }
  }

  #offerValues(ledger: BulkLedger, isReset: boolean): void {
    const options = fieldOptions(ledger);
    const kept = (name: string) => (isReset ? '' : valueOf(name));
    offer('CurrentCategory', 'Any category', options.currentCategory, kept('CurrentCategory'));
    offer('CurrentCard', 'Any card', options.currentCard, kept('CurrentCard'));
    offer('CurrentRegion', 'Any region', options.currentRegion, isReset ? (UserState.REGION ?? '') : kept('CurrentRegion'));
    offer('NewCategory', 'Keep current category', options.newCategory, kept('NewCategory'));
    offer('NewCard', 'Keep current card', options.newCard, kept('NewCard'));
    offer('NewRegion', 'Keep current region', options.newRegion, kept('NewRegion'));
  }

  /** A merchant that the user knows brings its category. With which card each row was paid, it can't know. */
  #follow({ name, category, region, regionLabel }: MerchantSuggestion): void {
    const known = this.merchants.getLocalMerchant(name, region || regionLabel || valueOf('CurrentRegion') || UserState.REGION || '');
    const value = this.merchants.resolveSelectValue('bulkEditNewCategory', category || known.category, ...categoriesOf(name));
    if (value) UiElement.getId('bulkEditNewCategory').value(value);
    this.#note();
  }
}

/** What doesn't name both a ledger and somebody in it names nothing. */
function readSeed({ flow, ledger, name, card }: BulkEditSeed = {}): { ledger: BulkLedger; name: string } | null {
  const found = ledgerOptions.find(({ value }) => value === (flow?.trim() || ledger?.trim()))?.value;
  const wanted = name?.trim() || (found === 'CreditRepay' && card?.trim()) || '';
  return found && wanted ? { ledger: found, name: wanted } : null;
}

function fill(name: string, options: readonly { value: string; text: string }[], value: string): void {
  const field = select(name);
  field.replaceChildren();
  UiElement.getId(field.id).addOptions(options.map((option) => ({ ...option, selected: option.value === value })));
  field.value = value;
}

/** A value that is wanted can be chosen, whatever the ledger still holds. */
function offer(name: string, first: string, values: readonly string[], wanted: string): void {
  const offered = wanted === '' || values.includes(wanted) ? values : [wanted, ...values];
  fill(name, [{ value: '', text: first }, ...offered.map((value) => ({ value, text: value }))], wanted);
}
