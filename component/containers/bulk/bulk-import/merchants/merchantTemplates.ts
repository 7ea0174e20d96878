import { getMerchantIconHash } from '#core/ledger/merchantIcons';
import { html, wasNameMarkup, type Markup } from '#core/markup';
import { merchantPicture } from '#core/merchants/suggestionTemplates';
import { UserState } from '#core/state/userState';
import { normaliseCsvValueKey } from '../reading/valueKey';
import type { MerchantGroup } from '../rows/merchantGroups';
import type { LedgerMode } from '../session/attributes';
import type { ImportSession } from '../session/importSession';
import {
  getCategoryOptionsForMode,
  getMerchantCategoryValue,
  getMerchantChoice,
  getMerchantValueOriginalName,
} from '../session/merchantChoices';

const modeNames: Record<LedgerMode, string> = { spending: 'spending', income: 'income', creditRepayment: 'credit repayment' };

/** A merchant of the file, and a category for each ledger that its payments go to. */
export function merchantRow(session: ImportSession, group: MerchantGroup): Markup {
  const [value] = group.values;
  const { id } = value;
  // Nothing says yet to which ledger its rows go, but they will go to one.
  const modes = group.modes.length ? group.modes : (['spending'] as const);
  const originalName = getMerchantValueOriginalName(value);
  return html`<div class="bulkImportMerchantRow" data-bulk-import-merchant-row="${id}">
    <div class="bulkImportMerchant" data-bulk-import-source="${id}">
      <span class="bulkImportMerchantIcon" data-bulk-import-merchant-icon-slot="${id}">${merchantIcon(session, group)}</span>
      <span class="bulkImportMerchantName">
        <input
          data-bulk-import-merchant-input="${id}"
          value="${group.name}"
          placeholder="Type or choose a match"
          aria-label="Merchant for ${originalName}"
          autocomplete="off"
          spellcheck="false"
        />
        <small data-bulk-import-merchant-original="${id}" ${isNamedAsBefore(group) ? 'hidden' : ''}
          >${wasNameMarkup({ originalName })}</small
        >
      </span>
      <button
        class="button-icon bulkImportMerchantDelete"
        type="button"
        data-bulk-import-merchant-delete="${id}"
        aria-label="Delete ${group.name}"
      >
        <i class="icon-bin"></i>
      </button>
    </div>
    <div class="bulkImportMerchantModes">
      ${modes.map((mode) => html`<div class="bulkImportMerchantMode is-${mode}"><span>${modeNames[mode]}</span></div>`)}
    </div>
    <div>${modes.map((mode) => category(session, group, mode))}</div>
  </div>`;
}

/** Other letter cases don't make another name. */
export function isNamedAsBefore({ name, values }: MerchantGroup): boolean {
  return normaliseCsvValueKey(name) === normaliseCsvValueKey(getMerchantValueOriginalName(values[0]));
}

export function merchantIcon(session: ImportSession, { name, values }: MerchantGroup): Markup {
  const hash = getMerchantChoice(session, values[0]).hash || getMerchantIconHash(name);
  return merchantPicture({ name, hash: UserState.INTERFACE.MERCHANT_ICON ? hash : '' });
}

function category(session: ImportSession, { name, values, isMoneyBack }: MerchantGroup, mode: LedgerMode): Markup {
  if (mode === 'creditRepayment') return html`<div class="bulkImportCategoryTarget isFixed">Credit Repayment</div>`;
  const chosen = getMerchantCategoryValue(session, values[0], mode, isMoneyBack);
  const options = getCategoryOptionsForMode(mode);
  const [label, placeholder] = mode === 'income' ? ['Income', 'Choose income category'] : ['Spending', 'Choose spending category'];
  return html`<div class="bulkImportCategoryTarget${chosen ? '' : ' isMissing'}">
    <custom-select
      data-bulk-import-category-input="${values[0].id}"
      data-bulk-import-category-mode="${mode}"
      aria-label="${label} category for ${name}"
      placeholder="${placeholder}"
      value="${chosen}"
      ${options.length ? '' : 'disabled'}
      >${options.map((option) => html`<option value="${option}">${option}</option>`)}</custom-select
    >
  </div>`;
}
