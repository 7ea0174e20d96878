import { UserState } from '#core/state/userState';
import { longestMerchantName } from '#domain/merchants';
import { tidyMerchantText } from '#domain/merchantText';
import { remembered } from '#domain/remembered';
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
  /** The credit card whose bills were paid there before. */
  readonly billedCard?: string;
}

const asInFile: MerchantChoice = { name: '', hash: '', category: '', categories: {} };

export function getMerchantChoice(session: ImportSession, value: CsvValue): MerchantChoice {
  return session.merchants.get(value.key) ?? asInFile;
}

export function changeMerchantChoice(session: ImportSession, value: CsvValue, changes: Partial<MerchantChoice>): void {
  session.merchants.set(value.key, { ...getMerchantChoice(session, value), ...changes });
}

/**
 * As the file names the merchant, without what is another thing with every payment. Some banks write all that they know into
 * one text, which is longer than a name can be. Asked for every row.
 */
export const getMerchantValueOriginalName = remembered(({ rawValue, label }: CsvValue) =>
  (tidyMerchantText(rawValue) || label).slice(0, longestMerchantName).trim(),
);

export function getMerchantValueName(session: ImportSession, value: CsvValue): string {
  return getMerchantChoice(session, value).name || getMerchantValueOriginalName(value);
}

/** Repayments have no category of their own. */
export function getCategoryOptionsForMode(mode: LedgerMode): string[] {
  return [...categoriesOf(mode).values()];
}

/** The category as the user's list writes it; empty when it holds none. */
export function getValidCategory(category: string, mode: LedgerMode): string {
  return (category && categoriesOf(mode).get(normaliseCsvValueKey(category))) || '';
}

const noCategories: string[] = [];
/** Asked for every merchant of a file. */
const categoriesByKey = remembered(
  (list: readonly string[]): ReadonlyMap<string, string> =>
    new Map(getUniqueTexts(list).map((category) => [normaliseCsvValueKey(category), category])),
);

function categoriesOf(mode: LedgerMode): ReadonlyMap<string, string> {
  const { INCOME, SPENDING } = UserState.CATEGORIES;
  return categoriesByKey({ income: INCOME, spending: SPENDING, creditRepayment: noCategories }[mode]);
}

/** What rows of the merchant have as their category in a ledger; empty while it has to be chosen. */
export function getMerchantCategoryValue(session: ImportSession, value: CsvValue, mode: LedgerMode, isMoneyBack = false): string {
  if (mode === 'creditRepayment') return 'Credit Repayment';
  const { category, categories } = getMerchantChoice(session, value);
  return getValidCategory(categories[mode] ?? category, mode) || (isMoneyBack ? getValidCategory('Refund', mode) : '');
}

export function setMerchantCategoryValue(session: ImportSession, value: CsvValue, mode: LedgerMode, category: string): void {
  const { categories } = getMerchantChoice(session, value);
  changeMerchantChoice(session, value, { categories: { ...categories, [mode]: getValidCategory(category, mode) } });
}

/** Texts that go by one name have one category in each ledger: that of the first which has any. */
export function shareCategories(session: ImportSession, values: readonly CsvValue[]): void {
  for (const mode of ['spending', 'income'] as const) {
    const category = values.map((value) => getMerchantCategoryValue(session, value, mode)).find(Boolean);
    const others = category ? values.filter((value) => getMerchantCategoryValue(session, value, mode) !== category) : [];
    for (const value of others) setMerchantCategoryValue(session, value, mode, category!);
  }
}
