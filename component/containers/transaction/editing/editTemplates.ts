import type { SelectOption } from '#core/elements/inputTools';
import { html, type Markup } from '#core/markup';
import type { RowUpdates } from '#domain/api/ledgerChanges';

/** One thing of a row that can be changed. */
export interface EditField {
  /** Its name in the request. */
  name: keyof RowUpdates;
  /** Its id follows from it: "Sinking Fund" is `editSinkingFund`. */
  label: string;
  type: 'text' | 'longText' | 'money' | 'choice' | 'date' | 'fixed';
  value: string | number;
  options?: readonly SelectOption[];
  isOptional?: boolean;
  /** An amount that may be zero or less. */
  isSigned?: boolean;
}

export function idOf({ label }: Pick<EditField, 'label'>): string {
  return `edit${label.replaceAll(' ', '')}`;
}

/** "6.90", as amounts are read everywhere. */
export const written = (amount: string | number): string => String(amount).replace(/\.\d$/, '$&0');

function control(field: EditField): Markup {
  const { label, type, value, options = [] } = field;
  const id = idOf(field);
  if (type === 'date')
    return html`<custom-date id="${id}" class="input" aria-label="${label}" may-be-empty value="${value}"></custom-date>`;
  if (type === 'longText')
    return html`<textarea id="${id}" class="input" rows="4" maxlength="2000" spellcheck="true" placeholder="Add context for this spending entry (Optional)">${value}</textarea>`;
  if (type !== 'choice')
    return html`<input id="${id}" class="input" type="text" value="${type === 'money' ? written(value) : value}" maxlength="200" autocomplete="off" spellcheck="false"${type === 'fixed' ? html` readonly` : ''}>`;
  return html`<custom-select id="${id}" class="input" aria-label="${label}" placeholder="Select ${label}">${options.map(
    ({ text, value: own = text, dataAttributes = {} }) =>
      html`<option value="${own}"${own === value ? html` selected` : ''}${Object.entries(dataAttributes).map(([name, data]) => html` data-${name}="${data}"`)}>${text}</option>`,
  )}</custom-select>`;
}

/** What stands below the row while it is edited. */
export function rowEditor(fields: readonly EditField[]): Markup {
  return html`<div class="rowEditorFields">${fields.map(
    (field) =>
      html`<div class="field" data-edit_field="${field.name}"><label class="field-label" for="${idOf(field)}">${field.label}</label>${control(field)}</div>`,
  )}</div>
<div class="editButtonsRow"><button id="saveTransactionEdit" class="button button-primary" type="button" data-tooltip-title="Save" data-tooltip-shortcut="mod+S">Save</button><button id="cancelTransactionEdit" class="button button-quiet" type="button">Cancel</button></div>`;
}

/** The amount is edited where it stands. */
export function amountEditor(amount: number): Markup {
  return html`<input id="editAmount" class="input" type="text" aria-label="Amount" value="${written(amount)}" autocomplete="off">`;
}
