import { html, type Markup } from '#core/markup';

/** A row of the settings' checklist. */
export function existingBudgetCategory(id: string, name: string, isTicked: boolean): Markup {
  return html`<label class="categoryBudgetCheck" for="${id}">
    <input
      id="${id}"
      class="budgetSettingsCategoryCheck checkbox"
      type="checkbox"
      data-budget_settings_category="${name}"
      ${isTicked ? 'checked' : ''}
    />
    <span class="categoryBudgetName">${name}</span>
  </label>`;
}

export function existingBudgetCategoryBucket(label: string, bucket: string, rows: readonly Markup[]): Markup {
  return html`<section class="budgetSettingsCategoryBucket" data-budget_settings_bucket="${bucket}">
    <h4 class="caption">${label}</h4>
    <div class="budgetSettingsCategoryBucketList">${rows}</div>
  </section>`;
}

/** A row of the new budget's checklist; `index` is the category's place among the user's spending categories. */
export function categories(id: string, name: string, index: number): Markup {
  return html`<label class="categoryBudgetCheck" for="${id}">
    <input
      id="${id}"
      class="budgetCheckBox checkbox"
      type="checkbox"
      data-new_budget_input="${index}"
      data-new_budget_category="${name}"
    />
    <span class="categoryBudgetMeta"><span class="categoryBudgetName">${name}</span></span>
  </label>`;
}

export function categoryBucket(label: string, bucket: string, rows: readonly Markup[]): Markup {
  return html`<section class="newBudgetCategoryBucket" data-new_budget_bucket="${bucket}">
    <header class="caption">${label}</header>
    <div class="newBudgetCategoryBucketList">${rows}</div>
  </section>`;
}
