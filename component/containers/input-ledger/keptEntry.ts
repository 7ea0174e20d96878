import { fillFields, readFields, type BegunValues } from '#containers/shared-ui/unfinished/begunFields';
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
  values: BegunValues;
  /** Of a merchant from the list. */
  icon: ChosenIcon | null;
}

export function readEntry(): BegunEntry {
  const values = readFields(Array.from(document.querySelectorAll(fields), ({ id }) => id));
  return { mode: EntryForm.mode, months: PaymentSpread.months, values, icon: MerchantIconPreview.chosen };
}

/** Once categories, cards and loans are again those that were chosen from. */
export function putEntryBack({ mode, months, values }: BegunEntry): void {
  EntryForm.empty();
  EntryForm.configure(mode);
  fillFields(values);
  EntryForm.followMovement();
  if (months > 1) PaymentSpread.apply();
}
