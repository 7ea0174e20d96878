import { UserState } from '#core/state/userState';
import type { Day } from '#domain/dates';
import { isBillReceived } from '#domain/ledger/bankPayments';
import { readAmounts, type AmountReading } from '../reading/amounts';
import { readDays } from '../reading/days';
import type { CsvHeader, ImportSession } from './importSession';
import { getImportRegions } from './labels';

const amounts = new WeakMap<CsvHeader['values'], AmountReading[]>();
const days = new WeakMap<CsvHeader['values'], { region: string; read: (Day | null)[] }>();
const bills = new WeakMap<CsvHeader['values'], boolean>();

export const cellsOf = ({ values }: CsvHeader) => values.map(({ rawValue }) => rawValue);

/** What each of a column's `values` says as an amount; `valueIndexes` leads from a row to its own. */
export function getAmountReadings(header: CsvHeader): readonly AmountReading[] {
  const known = amounts.get(header.values) ?? readAmounts(cellsOf(header), UserState.REGION);
  amounts.set(header.values, known);
  return known;
}

/** Whether any of a column's texts says that a card's bill was paid. */
export function tellsOfBill(header: CsvHeader): boolean {
  const known = bills.get(header.values) ?? cellsOf(header).some(isBillReceived);
  bills.set(header.values, known);
  return known;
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
