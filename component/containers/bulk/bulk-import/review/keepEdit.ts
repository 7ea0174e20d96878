import { UserState } from '#core/state/userState';
import { normaliseCsvValueKey } from '../reading/valueKey';
import type { CsvValue, ImportSession, ReviewRowEdits } from '../session/importSession';
import { changeMerchantChoice, getMerchantChoice, getMerchantValueName, setMerchantCategoryValue } from '../session/merchantChoices';
import type { ReviewTransaction } from './reviewRows';

const fields = ['merchant', 'category', 'pence', 'date', 'region', 'card', 'mode', 'description'] as const;

export function isEdited(draft: ReviewTransaction, before: ReviewTransaction | undefined): boolean {
  return fields.some((field) => draft[field] !== before?.[field]);
}

/** What is said of a merchant or an account holds for all its rows. */
export function keepEdit(session: ImportSession, draft: ReviewTransaction, transactions: readonly ReviewTransaction[]): void {
  const before = transactions.find(({ rowIndex }) => rowIndex === draft.rowIndex);
  if (!before) return;
  nameMerchant(session, draft, before, transactions);
  nameAccount(session, draft, before, transactions);
  const changed = fields.filter((field) => draft[field] !== before[field]).map((field) => [field, draft[field]]);
  session.reviewEdits.set(draft.rowIndex, {
    ...session.reviewEdits.get(draft.rowIndex),
    ...Object.fromEntries(changed),
    ...(draft.merchant !== before.merchant && { merchantHash: draft.merchantHash }),
  });
}

type Alike = readonly ReviewTransaction[];

/** Other rows follow as long as all are the same; what was said of one of them before stays. */
function nameMerchant(session: ImportSession, draft: ReviewTransaction, before: ReviewTransaction, transactions: Alike): void {
  const { value, merchant, merchantHash, category, card, mode } = draft;
  if (!value) return;
  const keyOf = (each: CsvValue) => normaliseCsvValueKey(getMerchantValueName(session, each));
  const key = keyOf(value);
  const alike = transactions.filter((each) => each.value && keyOf(each.value) === key);
  const values = new Set(alike.map((each) => each.value!));
  const follow = (field: 'merchant' | 'category' | 'card', rows: Alike, change: (each: CsvValue) => void) => {
    if (draft[field] && draft[field] !== before[field] && rows.every((each) => each[field] === before[field])) values.forEach(change);
  };
  const inLedger = alike.filter((each) => each.mode === before.mode);
  follow('merchant', alike, (each) => changeMerchantChoice(session, each, { name: merchant.trim(), hash: merchantHash }));
  if (mode === before.mode && mode !== 'creditRepayment')
    follow('category', inLedger, (each) => setMerchantCategoryValue(session, each, mode, category));
  // Whoever was paid a card's bill is paid the others, too, as the next file will have it.
  const isBilled = before.mode === 'creditRepayment' && before.card === getMerchantChoice(session, value).billedCard;
  if (mode === 'creditRepayment' && (before.mode === 'spending' || isBilled))
    follow('card', inLedger, (each) => changeMerchantChoice(session, each, { billedCard: card }));
}

/** What is decided about a merchant as a whole holds for all its rows again. */
export function forgetOwn(session: ImportSession, values: readonly CsvValue[], ...decided: (keyof ReviewRowEdits)[]): void {
  for (const [row, edits] of session.reviewEdits) {
    if (!session.headers.some((header) => values.includes(header.values[header.valueIndexes[row]]))) continue;
    for (const field of decided) delete edits[field];
  }
}

/** A column may name accounts by their numbers, which are no cards until one is chosen for them. */
function nameAccount(session: ImportSession, { card, mode }: ReviewTransaction, before: ReviewTransaction, transactions: Alike): void {
  if (mode === 'creditRepayment' && before.mode === mode && !before.card && card) nameBills(session, card, before, transactions);
  else if (card !== before.card && before.card && !UserState.CARDS.ALL.includes(before.card)) session.accountCards.set(before.card, card);
}

/** Bills that say nothing of their card mostly pay the same one. */
function nameBills(session: ImportSession, card: string, { value }: ReviewTransaction, transactions: Alike): void {
  const alike = transactions.filter((each) => each.value === value && each.mode === 'creditRepayment' && !each.card);
  for (const { rowIndex } of alike) session.reviewEdits.set(rowIndex, { ...session.reviewEdits.get(rowIndex), card });
}
