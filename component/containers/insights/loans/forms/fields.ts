import { MoneyField } from '#core/elements/moneyField';

/** A number as it was typed: missing, wrong or there. */
interface TypedNumber {
  isEmpty: boolean;
  value: number;
}

export function readNumber(field: string | HTMLElement | null): TypedNumber {
  const { amount, problem } = MoneyField.read(field);
  return { isEmpty: amount === null && problem === undefined, value: amount ?? NaN };
}

export const isValidMonthCount = (months: number): boolean => Number.isInteger(months) && months > 0;
