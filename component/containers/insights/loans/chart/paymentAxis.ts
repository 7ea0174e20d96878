interface AxisBounds {
  max: number;
  min: number;
  stepSize: number;
}

const MOST_STEPS = 5;
const HEADROOM = 1.05;

const round = (value: number): number => Number(value.toPrecision(12));

/** 1, 2 or 5 times a power of ten, near the value. */
export function niceAxisStep(value: number): number {
  if (!Number.isFinite(value) || value <= 0) return 1;
  const power = 10 ** Math.floor(Math.log10(value));
  const size = value / power;
  const factor = [10, 5, 2][[7, 3, 1.5].findIndex((least) => size >= least)] ?? 1;
  return round(factor * power);
}

export function paymentAxisBounds(values: readonly number[]): AxisBounds {
  const finite = values.filter(Number.isFinite);
  const [highest, lowest] = [Math.max(...finite, 0), Math.min(...finite, 0)];
  const span = Math.max(highest, -lowest);
  if (span === 0) return { max: 100, min: 0, stepSize: 20 };
  const stepSize = niceAxisStep((span * HEADROOM) / MOST_STEPS);
  const max = round(Math.ceil((highest * HEADROOM) / stepSize) * stepSize);
  return { max, min: round(Math.floor((lowest * HEADROOM) / stepSize) * stepSize) || 0, stepSize };
}

const largest = (values: readonly number[]): number => Math.max(0, ...values.map(Math.abs));

/** A last payment that clears far more than usual runs off the axis, or all the others would be too small to see. */
export function fitPayments(series: readonly (readonly number[])[], payoffIndex: number | null): AxisBounds {
  const usual = series.flatMap((values) => values.filter((_, index) => index !== payoffIndex));
  const last = payoffIndex === null ? [] : series.map((values) => values[payoffIndex]);
  const isOutsize = largest(usual) > 0 && largest(last) > 3 * largest(usual);
  return paymentAxisBounds(isOutsize ? usual : [...usual, ...last]);
}
