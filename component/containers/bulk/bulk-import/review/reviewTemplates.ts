import { formatAmount } from '#core/amounts';
import { getMerchantIconHash } from '#core/ledger/merchantIcons';
import { html, type Markup } from '#core/markup';
import { merchantPicture } from '#core/merchants/suggestionTemplates';
import { UserState } from '#core/state/userState';
import { currencies } from '#domain/currencies';
import { fromPence, type Pence } from '#domain/money';
import { getUniqueTexts } from '../reading/valueKey';
import { ledgerModes, type LedgerMode } from '../session/attributes';
import { getCategoryOptionsForMode } from '../session/merchantChoices';
import type { ReviewTransaction } from './reviewRows';

interface Recognition {
  /** What the ledger has that looks like it. */
  looksLike?: string;
  /** An earlier file brought it. */
  staysOut: boolean;
}

export function reviewTransactionRow(transaction: ReviewTransaction, { looksLike = '', staysOut }: Recognition): Markup {
  const { index, rowIndex, merchant, mode, category, date, region, card, description } = transaction;
  return html`<div class="bulkImportReviewRow${staysOut ? ' staysOut' : ''}" data-import-review-row="${index}">
    <span class="${looksLike ? 'isInLedger' : ''}" title="${looksLike}">${index}</span>
    ${icon(transaction)}<span class="isMain" title="${merchant}">${merchant || 'Empty'}${looksLike && html`<small title="${looksLike}">${looksLike}</small>`}</span>
    ${[ledgerModes[mode].label, category, date, region, card, description].map(detail)} ${amount(transaction)}
    <span class="bulkImportRowActions">
      ${
        staysOut
          ? action('add', rowIndex, `Add transaction ${index} as another payment`, 'icon-plus')
          : html`${action('edit', rowIndex, `Edit transaction ${index}`, 'icon-edit')}
            ${action('delete', rowIndex, `Delete transaction ${index}`, 'icon-bin')}`
      }
    </span>
  </div>`;
}

const detail = (value: string) => html`<span class="${value ? '' : 'isEmpty'}" title="${value}">${value || 'Empty'}</span>`;

export const amountWithSign = (pence: Pence, mode: LedgerMode) =>
  `${mode === 'income' ? '+' : '-'} ${UserState.CURRENCY}${formatAmount(fromPence(pence))}`;

function amount({ pence, amountText, mode }: ReviewTransaction): Markup {
  const text = pence === null ? amountText || 'Empty' : amountWithSign(pence, mode);
  return html`<span class="bulkImportReviewAmount is-${mode}${pence ? '' : ' isEmpty'}" title="${text}">${text}</span>`;
}

function icon({ merchant, merchantHash }: ReviewTransaction): Markup {
  const hash = UserState.INTERFACE.MERCHANT_ICON ? merchantHash || getMerchantIconHash(merchant) : '';
  return merchantPicture({ name: merchant || 'Empty', hash });
}

const action = (kind: string, row: number, label: string, iconName: string) => {
  const mark = new Map([
    ['add', html`data-bulk-import-review-row-add="${row}"`],
    ['edit', html`data-bulk-import-review-row-edit="${row}"`],
    ['delete', html`data-bulk-import-review-row-delete="${row}"`],
    ['save', html`data-bulk-import-review-row-save="${row}"`],
    ['cancel', html`data-bulk-import-review-row-cancel="${row}"`],
  ]).get(kind);
  return html`<button class="button-icon" type="button" ${mark} aria-label="${label}"><i class="${iconName}"></i></button>`;
};

/** The same row with a field in the place of each text. */
export function reviewEditRow(transaction: ReviewTransaction): Markup {
  const { index, rowIndex, merchant, mode, category, date, region, card, description, pence, amountText } = transaction;
  const cards = mode === 'creditRepayment' ? UserState.CARDS.CREDIT : UserState.CARDS.ALL;
  const categories = mode === 'creditRepayment' ? ['Credit Repayment'] : getCategoryOptionsForMode(mode);
  const modes = Object.keys(ledgerModes) as LedgerMode[];
  return html`<div class="bulkImportReviewRow isEdited" data-import-review-row="${index}">
    <span>${index}</span>${icon(transaction)} ${input('merchant', merchant, `Merchant for transaction ${index}`)}
    ${select(
      'mode',
      mode,
      'Ledger',
      modes.map((each) => [each, ledgerModes[each].label]),
    )}
    ${select('category', category, 'Category', categories.map(pair), mode === 'creditRepayment')}
    <custom-date data-bulk-import-review-edit-field="date" aria-label="Date" may-be-empty value="${date}"></custom-date>
    ${select('region', region, 'Region', Object.keys(currencies).map(pair))} ${select('card', card, 'Card', getUniqueTexts(cards).map(pair))}
    ${input('description', description, 'Description')}
    ${pence === null ? input('amount', '', 'Amount', amountText) : input('amount', fromPence(pence).toFixed(2), 'Amount')}
    <span class="bulkImportRowActions">
      ${action('save', rowIndex, `Save transaction ${index}`, 'icon-check')}
      ${action('cancel', rowIndex, `Cancel transaction ${index} edit`, 'icon-clear')}
    </span>
  </div>`;
}

const pair = (text: string): [string, string] => [text, text];

const input = (field: string, value: string, label: string, placeholder = '') =>
  html`<input
    class="input"
    data-bulk-import-review-edit-field="${field}"
    value="${value}"
    aria-label="${label}"
    placeholder="${placeholder}"
    autocomplete="off"
    spellcheck="false"
  />`;

const select = (field: string, value: string, label: string, options: [string, string][], isFixed = false) =>
  html`<custom-select
    data-bulk-import-review-edit-field="${field}"
    value="${value}"
    aria-label="${label}"
    placeholder="Choose ${label.toLowerCase()}"
    ${isFixed ? 'disabled' : ''}
    >${options.map(([each, text]) => html`<option value="${each}">${text}</option>`)}</custom-select
  >`;
