export interface AxisBounds {
  max: number;
  min: number;
  stepSize: number;
}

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

/** An axis with room for all values, from one round number to another. */
export function roundAxis(values: readonly number[], usualSteps = 5): AxisBounds {
  const finite = values.filter(Number.isFinite);
  const [highest, lowest] = [Math.max(...finite, 0), Math.min(...finite, 0)];
  const span = Math.max(highest, -lowest);
  if (span === 0) return { max: 100, min: 0, stepSize: 20 };
  const stepSize = niceAxisStep((span * HEADROOM) / usualSteps);
  const max = round(Math.ceil((highest * HEADROOM) / stepSize) * stepSize);
  return { max, min: round(Math.floor((lowest * HEADROOM) / stepSize) * stepSize) || 0, stepSize };
}
