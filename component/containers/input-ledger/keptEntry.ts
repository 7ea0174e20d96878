import { UiElement } from '#core/elements/element';
import { EntryForm } from './entryForm';
import { MerchantIconPreview } from './merchantIconPreview';
import { PaymentSpread } from './paymentSpread';

const fields = '#addToLedgerInputs :is(input, textarea, custom-select, custom-date)[id], #dpaDurationInput';

/** Takes down what somebody has begun to enter. What this returns puts it back, once categories and cards are theirs again. */
export function keepEntry(): () => void {
  const { mode } = EntryForm;
  const { months } = PaymentSpread;
  const putIconBack = MerchantIconPreview.keep();
  const values = Array.from(document.querySelectorAll(fields), ({ id }) => [id, UiElement.getValue(id) ?? ''] as const);
  return () => {
    EntryForm.empty();
    EntryForm.configure(mode);
    for (const [id, value] of values) UiElement.getId(id).value(value);
    EntryForm.followMovement();
    putIconBack();
    if (months > 1) PaymentSpread.apply();
  };
}
