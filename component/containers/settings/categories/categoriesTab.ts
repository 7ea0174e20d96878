import '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { html, titleCase } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import { BASELINE } from '#domain/ledger/entry';
import { removeRow } from '../removeRow';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { animateSettingsWave } from '../settingsWave';
import { showSettingsWarning } from '../settingsWarning';
import { CategoryDrag, type CategoryPlace } from './categoryDrag';
import { categoryCard, emptyCategoryBucket } from './categoryTemplates';
import { bucketKeys, isProtectedCategory, type BucketKey } from './protectedCategories';

const texts = {
  spending: {
    title: 'Spending Buckets',
    summary: 'Assign each spending category to fixed, flexible, or irregular so Lumeto can classify analytics and totals correctly.',
    hint: 'Pick the bucket first, then add the spending category to the right list.',
    empty: 'No spending categories yet. Add your first category and place it into the right bucket.',
    duplicate: 'Spending category names must be unique across fixed, flexible, and irregular buckets.',
  },
  income: {
    title: 'Income Categories',
    summary: 'Labels used to track salary, transfers, dividends, and other inflows.',
    hint: 'Enter a category name for incoming transactions.',
    empty: 'No income categories yet. Add your first one below.',
    duplicate: 'Income category names must be unique before they can be added.',
  },
};

const key = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase();

/** How many rows of the ledger use each category. */
function countUses(isIncome: boolean): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { ledger, category } of FinancialState.TRANSACTION.LIST)
    if (key(category) && (ledger === 'Income') === isIncome) counts.set(key(category), (counts.get(key(category)) ?? 0) + 1);
  return counts;
}

/** What money comes from and goes to. */
export class CategoriesTab implements SettingsTab {
  readonly follows = 'config';
  readonly #drag = new CategoryDrag((from, to) => this.#move(from, to));

  constructor(private readonly panel: SettingsPanel) {}

  /** A name that was typed, but not added yet. */
  get hasChanges(): boolean {
    return Boolean(UiElement.getValue('categoryNameInput')?.trim());
  }

  get #view(): 'spending' | 'income' {
    return UiElement.getValue('toggleCategories') === 'Income' ? 'income' : 'spending';
  }

  onInit(): void {
    UiEvents.onClick('#addCategory', () => this.#add());
    UiEvents.onClick('.deleteCategory', (_event, button) =>
      removeRow(button, 'categoryNameInput', () => this.#remove(button.dataset.name!, button.dataset.bucket as BucketKey | '')),
    );
    UiElement.onEvent('categoryNameInput', 'keydown', 'Settings:addCategory', () => this.#add(), { key: 'Enter' });
    UiElement.onEvent('categoryNameInput', 'input', 'Settings:typeCategory', () => this.panel.syncDirtyState());
    document.getElementById('toggleCategories')!.addEventListener('change', () => this.#switchView());
    this.#drag.attachListeners(document.querySelector('.categoryLists')!);
  }

  render(): void {
    this.#drag.cancel();
    this.#renderSpending();
    this.#renderIncome();
    this.#renderView();
  }

  check(): boolean {
    return !this.hasChanges || this.#add();
  }

  onClose(): void {
    UiElement.getId('categoryNameInput').value('');
    this.#drag.cancel();
  }

  #renderSpending(): void {
    const { spendingBuckets } = this.panel.draft.settings;
    const uses = countUses(false);
    let index = 0;
    for (const bucket of bucketKeys) {
      const cards = spendingBuckets[bucket].map((name) =>
        categoryCard({ index: ++index, name, bucket, isProtected: isProtectedCategory(name), transactionCount: uses.get(key(name)) ?? 0 }),
      );
      write(`${bucket}CategoryList`, cards.length > 0 ? html`${cards}` : emptyCategoryBucket(bucket));
      UiElement.getId(`${bucket}CategoryCount`).text(cards.length);
    }
  }

  #renderIncome(): void {
    const uses = countUses(true);
    const cards = this.panel.draft.settings.catIncome.map((name, index) =>
      categoryCard({ index: index + 1, name, transactionCount: uses.get(key(name)) ?? 0 }),
    );
    write('incomeCategoryList', html`${cards}`);
  }

  #renderView(): void {
    const { settings } = this.panel.draft;
    const isIncome = this.#view === 'income';
    const { title, summary, hint, empty } = texts[this.#view];
    UiElement.getId('categoryListTitle').text(title);
    UiElement.getId('categoryListSummary').text(summary);
    UiElement.getId('categoryComposerHint').text(hint);
    UiElement.getId('categoryEmptyState').text(empty);
    document.getElementById('categoryEmptyState')!.hidden = !isIncome || settings.catIncome.length > 0;
    document.getElementById('incomeCategoryList')!.hidden = !isIncome;
    document.getElementById('spendingCategoryBuckets')!.hidden = isIncome;
    document.getElementById('spendingBucketType')!.hidden = isIncome;
    document.querySelector('.catInputs')!.classList.toggle('isIncomeComposer', isIncome);
  }

  #switchView(): void {
    this.#renderView();
    const lists = this.#view === 'income' ? '#incomeCategoryList' : '.categoryBucketColumn';
    animateSettingsWave(document.querySelectorAll(`.categoryPanelHeader > div, ${lists}, .categoryComposer`));
  }

  #edit(change: (settings: SettingsPanel['draft']['settings']) => void): void {
    this.panel.draft.edit(({ settings }) => change(settings));
    this.render();
  }

  #add(): boolean {
    const field = UiElement.getId('categoryNameInput');
    const name = titleCase(field.value()?.trim() ?? '');
    const refusal = this.#findRefusal(name);
    if (refusal) {
      markInvalid(['categoryNameInput']);
      if (refusal[0]) showSettingsWarning(...refusal);
      return false;
    }
    const bucket = UiElement.getValue('spendingBucketType') as BucketKey;
    this.#edit(({ catIncome, spendingBuckets }) => (this.#view === 'income' ? catIncome : spendingBuckets[bucket]).push(name));
    const list = document.getElementById(`${this.#view === 'income' ? 'income' : bucket}CategoryList`);
    list?.lastElementChild?.scrollIntoView({ block: 'nearest' });
    field.value('').focus();
    return true;
  }

  /** Title and message, or empty ones where the marked field says enough. */
  #findRefusal(name: string): [title: string, message: string] | null {
    if (!name) return ['', ''];
    if (key(name) === BASELINE)
      return ['Category Reserved', 'Baseline is reserved for monthly baseline budget logic, so it cannot be added as a custom category.'];
    const { catIncome, spendingBuckets } = this.panel.draft.settings;
    const known = this.#view === 'income' ? catIncome : bucketKeys.flatMap((bucket) => spendingBuckets[bucket]);
    return known.some((one) => key(one) === key(name)) ? ['Category Already Exists', texts[this.#view].duplicate] : null;
  }

  #remove(name: string, bucket: BucketKey | ''): void {
    if (bucket && isProtectedCategory(name)) return;
    const without = (names: string[]) => names.filter((one) => one !== name);
    this.#edit((settings) => {
      if (bucket) settings.spendingBuckets[bucket] = without(settings.spendingBuckets[bucket]);
      else settings.catIncome = without(settings.catIncome);
    });
  }

  #move(from: CategoryPlace, to: CategoryPlace): void {
    this.#edit(({ spendingBuckets, catIncome }) => {
      const listOf = ({ list }: CategoryPlace) => (list === 'income' ? catIncome : spendingBuckets[list]);
      const [name] = listOf(from).splice(from.index, 1);
      if (name !== undefined) listOf(to).splice(to.index, 0, name);
    });
  }
}
