import { UserState } from '#core/state/userState';
import { normaliseCsvValueKey } from '../reading/valueKey';
import type { LedgerMode } from '../session/attributes';
import type { CsvValue, ImportSession, ReviewRowEdits } from '../session/importSession';
import { changeMerchantChoice, getMerchantValueName, setMerchantCategoryValue } from '../session/merchantChoices';
import type { ReviewTransaction } from './reviewRows';

/** What holds for one row alone. */
const ownFields = ['pence', 'date', 'region', 'card', 'mode', 'description'] as const;

export function isEdited(draft: ReviewTransaction, before: ReviewTransaction | undefined): boolean {
  return [...ownFields, 'merchant' as const, 'category' as const].some((field) => draft[field] !== before?.[field]);
}

/** What is said of a merchant or an account holds for all its rows. Answers how many others there are. */
export function keepEdit(session: ImportSession, draft: ReviewTransaction, transactions: readonly ReviewTransaction[]): number {
  const before = transactions.find(({ rowIndex }) => rowIndex === draft.rowIndex);
  if (!before) return 0;
  const changed = ownFields.filter((field) => draft[field] !== before[field]).map((field) => [field, draft[field]]);
  editRow(session, draft, Object.fromEntries(changed));
  const alike = new Set([...nameMerchant(session, draft, before, transactions), ...nameAccount(session, draft, before, transactions)]);
  return alike.size && alike.size - 1;
}

function editRow({ reviewEdits }: ImportSession, { rowIndex }: ReviewTransaction, edits: Partial<ReviewRowEdits>): void {
  reviewEdits.set(rowIndex, { ...reviewEdits.get(rowIndex), ...edits });
}

type Alike = readonly ReviewTransaction[];

function nameMerchant(session: ImportSession, draft: ReviewTransaction, before: ReviewTransaction, transactions: Alike): Alike {
  const { value, merchant, merchantHash, category, mode } = draft;
  if (!value || (before.merchant === merchant && before.category === category)) return [];
  const keyOf = (each: CsvValue) => normaliseCsvValueKey(getMerchantValueName(session, each));
  const key = keyOf(value);
  const alike = transactions.filter((each) => each.value && keyOf(each.value) === key);
  for (const each of new Set(alike.map((transaction) => transaction.value!))) {
    changeMerchantChoice(session, each, { name: merchant.trim(), hash: merchantHash });
    if (mode !== 'creditRepayment') setMerchantCategoryValue(session, each, mode as LedgerMode, category);
  }
  return alike;
}

/** A column may name accounts by their numbers, which are no cards until one is chosen for them. */
function nameAccount(session: ImportSession, { card }: ReviewTransaction, before: ReviewTransaction, transactions: Alike): Alike {
  if (card === before.card || !before.card || UserState.CARDS.ALL.includes(before.card)) return [];
  session.accountCards.set(before.card, card);
  return transactions.filter((each) => each.card === before.card);
}
