import { roundAxis, type AxisBounds } from '#core/charts/roundAxis';

export const paymentAxisBounds = (values: readonly number[]): AxisBounds => roundAxis(values);

const largest = (values: readonly number[]): number => Math.max(0, ...values.map(Math.abs));

/** A last payment that clears far more than usual runs off the axis, or all the others would be too small to see. */
export function fitPayments(series: readonly (readonly number[])[], payoffIndex: number | null): AxisBounds {
  const usual = series.flatMap((values) => values.filter((_, index) => index !== payoffIndex));
  const last = payoffIndex === null ? [] : series.map((values) => values[payoffIndex]);
  const isOutsize = largest(usual) > 0 && largest(last) > 3 * largest(usual);
  return paymentAxisBounds(isOutsize ? usual : [...usual, ...last]);
}
