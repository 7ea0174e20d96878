import { UserState } from '#core/state/userState';
import type { Day } from '#domain/dates';
import { isBillReceived } from '#domain/ledger/cardMovements';
import { remembered } from '#domain/remembered';
import { readAmounts, type AmountReading } from '../reading/amounts';
import { readDays } from '../reading/days';
import type { CsvHeader, ImportSession } from './importSession';
import { getImportRegions } from './labels';

const days = new WeakMap<CsvHeader['values'], { region: string; read: (Day | null)[] }>();

const textsOf = (values: CsvHeader['values']) => values.map(({ rawValue }) => rawValue);
const amountsIn = remembered((values: CsvHeader['values']) => readAmounts(textsOf(values), UserState.REGION));
const hasBill = remembered((values: CsvHeader['values']) => textsOf(values).some(isBillReceived));

export const cellsOf = ({ values }: CsvHeader) => textsOf(values);

/** What each of a column's `values` says as an amount; `valueIndexes` leads from a row to its own. */
export function getAmountReadings(header: CsvHeader): readonly AmountReading[] {
  return amountsIn(header.values);
}

/** Whether any of a column's texts says that a card's bill was paid. */
export function tellsOfBill(header: CsvHeader): boolean {
  return hasBill(header.values);
}

/** What each of a column's `values` says as a day, in the order of the country that the import's Region names. */
export function getDayReadings(session: ImportSession, header: CsvHeader): readonly (Day | null)[] {
  const [region] = getImportRegions(session);
  const known = days.get(header.values);
  if (known?.region === region) return known.read;
  const read = readDays(cellsOf(header), region);
  days.set(header.values, { region, read });
  return read;
}
