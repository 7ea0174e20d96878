import { html, type Markup, type MarkupValue } from '#core/markup';
import type { ReviewField } from '../records/reviewChoices';

export interface Option {
  value: string;
  label?: string;
  detail?: string;
  /** Listed, so that the list is whole, and can't be chosen. */
  isDisabled?: boolean;
}

export function fieldLine(label: string, control: MarkupValue): Markup {
  return html`<div class="bankReviewField"><span class="bankReviewLabel">${label}</span>${control}</div>`;
}

/** `field` tells what the control changes, the id of whose record. */
export function selectField(id: string, field: ReviewField, label: string, options: readonly Option[], chosen: string, hint = ''): Markup {
  const entries = options.map(
    ({ value, label: text = value, detail, isDisabled }) =>
      html`<option value="${value}"${detail ? html` data-detail="${detail}"` : ''}${value === chosen ? ' selected' : ''}${isDisabled ? html` disabled data-unavailable="true"` : ''}>${text}</option>`,
  );
  return fieldLine(
    label,
    html`<custom-select class="control bankReviewControl" aria-label="${label}" data-bank_review_${field}="${id}" value="${chosen}" placeholder="${hint || `Select ${label.toLowerCase()}`}"${options.length === 0 ? ' disabled' : ''}>${entries}</custom-select>`,
  );
}

interface ActionButton {
  /** By which its click is told apart. */
  classes: string;
  label: string;
  title?: string;
  description: string;
  isMain?: boolean;
  isDisabled?: boolean;
}

export function actionButton(id: string, { classes, label, title = label, description, isMain, isDisabled }: ActionButton): Markup {
  return html`<button type="button" class="button ${isMain ? 'button-primary ' : ''}${classes}" data-bank_import_id="${id}"${isMain ? html` data-bank_review_emphasis="primary"` : ''} data-tooltip-title="${title}" data-tooltip-description="${description}" data-tooltip-position="top"${isDisabled ? ' disabled' : ''}>${label}</button>`;
}
