import { UserState } from '#core/state/userState';
import { getUniqueTexts, normaliseCsvValueKey } from '../reading/valueKey';
import type { LedgerMode } from './attributes';
import type { CsvValue, ImportSession } from './importSession';

/** What a merchant of the file is called in the ledger. Never changed, only replaced, so that undoing finds the old one. */
export interface MerchantChoice {
  readonly name: string;
  readonly hash: string;
  /** What the merchant is known for, until a category is chosen. */
  readonly category: string;
  readonly categories: Readonly<Partial<Record<LedgerMode, string>>>;
}

const asInFile: MerchantChoice = { name: '', hash: '', category: '', categories: {} };

export function getMerchantChoice(session: ImportSession, value: CsvValue): MerchantChoice {
  return session.merchants.get(value.key) ?? asInFile;
}

export function changeMerchantChoice(session: ImportSession, value: CsvValue, changes: Partial<MerchantChoice>): void {
  session.merchants.set(value.key, { ...getMerchantChoice(session, value), ...changes });
}

export function getMerchantValueOriginalName({ rawValue, label }: CsvValue): string {
  return rawValue || label;
}

export function getMerchantValueName(session: ImportSession, value: CsvValue): string {
  return getMerchantChoice(session, value).name || getMerchantValueOriginalName(value);
}

/** Repayments have no category of their own. */
export function getCategoryOptionsForMode(mode: LedgerMode): string[] {
  const { INCOME, SPENDING } = UserState.CATEGORIES;
  return { income: getUniqueTexts(INCOME), spending: getUniqueTexts(SPENDING), creditRepayment: [] }[mode];
}

/** The category as the user's list writes it; empty when it holds none. */
export function getValidCategory(category: string, mode: LedgerMode): string {
  const key = normaliseCsvValueKey(category);
  return (key && getCategoryOptionsForMode(mode).find((option) => normaliseCsvValueKey(option) === key)) || '';
}

/** What rows of the merchant have as their category in a ledger; empty while it has to be chosen. */
export function getMerchantCategoryValue(session: ImportSession, value: CsvValue, mode: LedgerMode): string {
  if (mode === 'creditRepayment') return 'Credit Repayment';
  const { category, categories } = getMerchantChoice(session, value);
  return getValidCategory(categories[mode] ?? category, mode);
}

export function setMerchantCategoryValue(session: ImportSession, value: CsvValue, mode: LedgerMode, category: string): void {
  const { categories } = getMerchantChoice(session, value);
  changeMerchantChoice(session, value, { categories: { ...categories, [mode]: getValidCategory(category, mode) } });
}
