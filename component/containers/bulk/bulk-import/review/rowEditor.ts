import { MoneyField } from '#core/elements/moneyField';
import { MerchantResolver, type MerchantSuggestion } from '#core/merchants/merchantResolver';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import { toPence } from '#domain/money';
import { getValidCategory } from '../session/merchantChoices';
import type { ReviewTransaction } from './reviewRows';

/** Follows the fields of the row that is being edited. */
export class RowEditor {
  /** The row as its fields say it now. */
  draft: ReviewTransaction | null = null;
  readonly #resolver: MerchantResolver;

  constructor(
    service: LumetoService,
    private readonly redraw: () => void,
  ) {
    this.#resolver = new MerchantResolver(service);
  }

  field(name: string): HTMLInputElement | null {
    return document.querySelector(`#bulkImportReviewContent [data-bulk-import-review-edit-field="${name}"]`);
  }

  attachFields(): void {
    const merchant = this.field('merchant');
    const amount = this.field('amount');
    if (!merchant || !amount) return;
    MoneyField.mark(amount);
    this.#resolver.attach({
      input: merchant,
      delay: 90,
      resolveRegion: () => this.draft?.region,
      includeOtherRegions: false,
      onSelect: (suggestion) => this.#chooseMerchant(suggestion),
    });
  }

  follow({ dataset, value }: HTMLInputElement): void {
    const { draft } = this;
    const field = dataset.bulkImportReviewEditField;
    if (!draft || !field) return;
    if (field === 'amount') {
      const { amount } = MoneyField.read(this.field('amount'));
      draft.pence = typeof amount === 'number' ? toPence(amount) : null;
      return;
    }
    if (field === 'merchant' && value !== draft.merchant) draft.merchantHash = '';
    const wasRepayment = draft.mode === 'creditRepayment';
    const hasNewLedger = field === 'mode' && value !== draft.mode;
    Object.assign(draft, { [field]: value });
    if (!hasNewLedger) return;
    // The other ledger has other categories, and repayments only go to credit cards.
    const isRepayment = draft.mode === 'creditRepayment';
    // It was the card that got the money.
    if (wasRepayment) draft.card = draft.inFile.card;
    // With one credit card there is nothing to choose, and the other bills follow this one.
    else if (isRepayment && UserState.CARDS.CREDIT.length === 1) [draft.card] = UserState.CARDS.CREDIT;
    draft.category = isRepayment ? 'Credit Repayment' : getValidCategory(draft.category, draft.mode);
    this.redraw();
    this.field('mode')?.focus();
  }

  #chooseMerchant({ name, hash, category, card }: MerchantSuggestion): void {
    const { draft } = this;
    if (!draft) return;
    const known = this.#resolver.getLocalMerchant(name, draft.region);
    draft.merchant = name;
    draft.merchantHash = hash || (known.hash ?? '');
    draft.category = getValidCategory(category || (known.category ?? ''), draft.mode) || draft.category;
    // The statement knows better with which card this one was paid.
    if (draft.mode === 'spending' && !draft.card && UserState.CARDS.ALL.includes(card)) draft.card = card;
    this.redraw();
    this.field('merchant')?.focus();
  }
}
