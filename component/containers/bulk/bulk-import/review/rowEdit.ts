import { normaliseCsvValueKey } from '../reading/valueKey';
import type { LedgerMode } from '../session/attributes';
import type { CsvValue, ImportSession } from '../session/importSession';
import { changeMerchantChoice, getMerchantValueName, setMerchantCategoryValue } from '../session/merchantChoices';
import type { ReviewTransaction } from './reviewRows';

/** What holds for one row alone. */
const ownFields = ['pence', 'date', 'region', 'card', 'mode', 'description'] as const;

export function isEdited(draft: ReviewTransaction, before: ReviewTransaction | undefined): boolean {
  return [...ownFields, 'merchant' as const, 'category' as const].some((field) => draft[field] !== before?.[field]);
}

/** Merchant and category hold for all rows of that name. Answers how many others there are. */
export function keepEdit(session: ImportSession, draft: ReviewTransaction, transactions: readonly ReviewTransaction[]): number {
  const { rowIndex } = draft;
  const before = transactions.find((transaction) => transaction.rowIndex === rowIndex);
  const changed = ownFields.filter((field) => draft[field] !== before?.[field]).map((field) => [field, draft[field]]);
  session.reviewEdits.set(rowIndex, { ...session.reviewEdits.get(rowIndex), ...Object.fromEntries(changed) });

  const { value, merchant, merchantHash, category, mode } = draft;
  if (!value || !before || (before.merchant === merchant && before.category === category)) return 0;
  const keyOf = (each: CsvValue) => normaliseCsvValueKey(getMerchantValueName(session, each));
  const key = keyOf(value);
  const alike = transactions.filter((each) => each.value && keyOf(each.value) === key);
  for (const each of new Set(alike.map((transaction) => transaction.value!))) {
    changeMerchantChoice(session, each, { name: merchant.trim(), hash: merchantHash });
    if (mode !== 'creditRepayment') setMerchantCategoryValue(session, each, mode as LedgerMode, category);
  }
  return alike.length - 1;
}
