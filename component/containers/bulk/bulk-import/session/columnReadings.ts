import { UserState } from '#core/state/userState';
import type { Day } from '#domain/dates';
import { readAmounts, type AmountReading } from '../reading/amounts';
import { readDays } from '../reading/days';
import type { CsvHeader } from './importSession';

const amounts = new WeakMap<CsvHeader['values'], AmountReading[]>();
const days = new WeakMap<CsvHeader['values'], (Day | null)[]>();

const cellsOf = ({ values }: CsvHeader) => values.map(({ rawValue }) => rawValue);

/** What each of a column's `values` says as an amount; `valueIndexes` leads from a row to its own. */
export function getAmountReadings(header: CsvHeader): readonly AmountReading[] {
  const known = amounts.get(header.values) ?? readAmounts(cellsOf(header), UserState.REGION);
  amounts.set(header.values, known);
  return known;
}

/** What each of a column's `values` says as a day. */
export function getDayReadings(header: CsvHeader): readonly (Day | null)[] {
  const known = days.get(header.values) ?? readDays(cellsOf(header), UserState.REGION);
  days.set(header.values, known);
  return known;
}
