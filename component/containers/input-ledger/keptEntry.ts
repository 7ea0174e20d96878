import { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { EntryForm } from './entryForm';
import type { ManualEntryMode } from './entryModes';
import { MerchantIconPreview, type ChosenIcon } from './merchantIconPreview';
import { PaymentSpread } from './paymentSpread';

const fields = '#addToLedgerInputs :is(input, textarea, custom-select, custom-date)[id], #dpaDurationInput';

/** What somebody has begun to enter. */
export interface BegunEntry {
  mode: ManualEntryMode;
  /** Over which its cost is spread. */
  months: number;
  values: [id: string, value: string][];
  /** Of a merchant from the list. */
  icon: ChosenIcon | null;
}

export function readEntry(): BegunEntry {
  const values = Array.from(document.querySelectorAll(fields), ({ id }): [string, string] => [id, UiElement.getValue(id) ?? '']);
  return { mode: EntryForm.mode, months: PaymentSpread.months, values, icon: MerchantIconPreview.chosen };
}

/** Once categories, cards and loans are again those that were chosen from. */
export function putEntryBack({ mode, months, values }: BegunEntry): void {
  EntryForm.empty();
  EntryForm.configure(mode);
  for (const [id, value] of values) UiElement.getId(id).value(isOffered(id, value) ? value : '');
  EntryForm.followMovement();
  if (months > 1) PaymentSpread.apply();
}

/** A category or a card may have been deleted meanwhile. */
function isOffered(id: string, value: string): boolean {
  const select = document.getElementById(id);
  return !(select instanceof CustomSelect) || select.options.some((option) => option.value === value);
}
