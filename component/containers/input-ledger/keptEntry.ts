import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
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
  values: FieldValues;
  /** Of a merchant from the list. */
  icon: ChosenIcon | null;
}

export function readEntry(): BegunEntry {
  const values = readFields(Array.from(document.querySelectorAll(fields), ({ id }) => id));
  return { mode: EntryForm.mode, months: PaymentSpread.months, values, icon: MerchantIconPreview.chosen };
}

/** Into the empty form of its kind. */
export function putEntryBack({ months, values }: BegunEntry): void {
  fillFields(values);
  EntryForm.followMovement();
  if (months > 1) PaymentSpread.apply();
}
