import { formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { html } from '#core/markup';
import { getViewDetails } from '../figures/view';
import { existingBudgetCategory, existingBudgetCategoryBucket } from '../templates/formTemplates';
import type { ActiveBudget } from './activeBudget';
import { keyOf } from './budgetNames';
import { getSpendingBucketGroups } from './categoryBuckets';

export const element = (id: string): UiElement => UiElement.getId(id);

/** With its year, where several are on view. */
export function showAmount({ amount, year }: ActiveBudget): void {
  const { isAllYears, viewYears } = getViewDetails();
  element('budgetSettingsAmount').text([formatMoney(amount), ...(isAllYears || viewYears.length > 1 ? [year] : [])].join(' • '));
}

export function renderCategories(budget: ActiveBudget): void {
  const keys = new Set(budget.categories.map(keyOf));
  const groups = getSpendingBucketGroups(budget.categories).map(({ bucket, label, categories }) => {
    const rows = categories.map((name, index) =>
      existingBudgetCategory(`budgetSettingsCategory_${bucket}_${index}`, name, keys.has(keyOf(name))),
    );
    return existingBudgetCategoryBucket(label, bucket, rows);
  });
  element('budgetSettingsCategoryList').html(html`${groups}`);
}

/** Answers whether it is open now. */
export function togglePanel(toggleId: string, isOpen = element(toggleId).el!.ariaExpanded !== 'true'): boolean {
  const toggle = element(toggleId).el!;
  toggle.ariaExpanded = String(isOpen);
  document.getElementById(toggle.getAttribute('aria-controls')!)!.hidden = !isOpen;
  toggle.querySelector('i')!.className = isOpen ? 'icon-up' : 'icon-down';
  return isOpen;
}

/** Over the column that its card is not in. */
export function placeBeside(name: string): void {
  const gear = gearOf(name);
  if (!gear) return;
  const main = document.getElementById('expandedBudgetMain')!;
  const card = gear.closest<HTMLElement>('.budgetDoughnuts')!;
  for (const other of main.querySelectorAll('.is-settings-card')) other.classList.remove('is-settings-card');
  card.classList.add('is-settings-card');
  const { left, width } = main.getBoundingClientRect();
  element('budgetSettingsPopup').el!.classList.toggle('is-left', card.getBoundingClientRect().left >= left + width / 2 - 1);
}

export function gearOf(name: string): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('.budgetDropdownIcon')].find(({ dataset }) => dataset.budget_settings_name === name);
}

export function selectedCategories(): string[] {
  const ticked = document.querySelectorAll<HTMLInputElement>('.budgetSettingsCategoryCheck:checked');
  return Array.from(ticked, ({ dataset }) => dataset.budget_settings_category!);
}

export function tickCategories(names: readonly string[]): void {
  for (const box of document.querySelectorAll<HTMLInputElement>('.budgetSettingsCategoryCheck'))
    box.checked = names.includes(box.dataset.budget_settings_category!);
}

export function editValues() {
  return { name: String(element('editBudgetName').value()).trim(), ...MoneyField.read('editBudgetAmount') };
}
