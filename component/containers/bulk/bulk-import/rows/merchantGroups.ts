import { normaliseCsvValueKey } from '../reading/valueKey';
import { ledgerModes, type LedgerMode } from '../session/attributes';
import type { CsvValue, ImportSession } from '../session/importSession';
import { getMerchantCategoryValue, getMerchantValueName } from '../session/merchantChoices';
import type { MappedRows } from './mappedRows';

/** All texts of the file that go by one name: what is decided for one of them counts for all. */
export interface MerchantGroup {
  name: string;
  values: CsvValue[];
  /** Whatever income it has came back onto a credit card. */
  isMoneyBack: boolean;
  /** The ledgers that its rows go to; each needs a category of its own. */
  modes: LedgerMode[];
  rowCount: number;
}

const allModes = Object.keys(ledgerModes) as LedgerMode[];

/** The merchants of all rows that would be imported, in the order of the file. */
export function getMerchantGroups(session: ImportSession, rows: MappedRows): MerchantGroup[] {
  const byText = new Map<CsvValue, { modes: Set<LedgerMode>; rowCount: number; isMoneyBack: boolean }>();
  for (const row of rows.visible) {
    const value = rows.getMerchantValue(row);
    if (!value) return [];
    const found = byText.get(value) ?? { modes: new Set(), rowCount: 0, isMoneyBack: true };
    const mode = rows.getLedgerMode(row);
    if (mode) found.modes.add(mode);
    if (mode === 'income') found.isMoneyBack &&= rows.getCardMovement(row) !== null;
    found.rowCount += 1;
    byText.set(value, found);
  }
  const groups = new Map<string, MerchantGroup>();
  for (const [value, { modes, rowCount, isMoneyBack }] of byText) {
    const name = getMerchantValueName(session, value);
    const key = normaliseCsvValueKey(name);
    const group = groups.get(key) ?? { name, values: [], modes: [], rowCount: 0, isMoneyBack: true };
    group.values.push(value);
    if ([...modes].some((mode) => !group.modes.includes(mode)))
      group.modes = allModes.filter((mode) => modes.has(mode) || group.modes.includes(mode));
    group.rowCount += rowCount;
    group.isMoneyBack &&= isMoneyBack;
    groups.set(key, group);
  }
  return [...groups.values()];
}

export interface MissingCategory {
  group: MerchantGroup;
  mode: LedgerMode;
}

/** The first merchant that still has to be given a category. */
export function findMissingCategory(session: ImportSession, groups: readonly MerchantGroup[]): MissingCategory | null {
  for (const group of groups) {
    const mode = group.modes.find((each) =>
      group.values.some((value) => !getMerchantCategoryValue(session, value, each, group.isMoneyBack)),
    );
    if (mode) return { group, mode };
  }
  return null;
}
