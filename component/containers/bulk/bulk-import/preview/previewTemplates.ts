import { html, type Markup } from '#core/markup';
import { formatDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import type { MappedRows } from '../rows/mappedRows';
import { transactionAttributes } from '../session/attributes';

/** One merchant: the first of its rows, and how many more read alike. */
export function previewRow(rows: MappedRows, row: number, quantity: number): Markup {
  const cell = (key: string, text = rows.getText(key, row).trim(), badge: Markup | string = '') => {
    const { label } = transactionAttributes.find((attribute) => attribute.key === key)!;
    const isConnected = rows.isConnected(key) && (key !== 'category' || text !== '');
    const value = text || (isConnected ? 'Empty' : 'Not connected');
    return html`<span class="bulkImportPreviewCell is-${key}${isConnected ? '' : ' isNotConnected'}"
      ><span class="bulkImportPreviewLabel">${label}: </span>${value}${badge}</span
    >`;
  };
  const day = rows.getDay(row);
  const { pence } = rows.getAmount(row);
  const count = quantity > 1 ? html` <b class="bulkImportPreviewQuantity">x${quantity}</b>` : '';
  return html`<div class="bulkImportPreviewRow">
    <div>${cell('merchant', undefined, count)}${cell('amount', pence === null ? rows.getAmountText(row) : fromPence(pence).toFixed(2))}</div>
    <div>${cell('date', day === null ? undefined : formatDay(day))}${cell('region')}${cell('card')}${cell('ledger')}</div>
    <div>${cell('description')}${cell('category')}</div>
  </div>`;
}

export function previewEmpty(message: string): Markup {
  return html`<div class="bulkImportEmpty muted">${message}</div>`;
}
