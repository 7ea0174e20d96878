import { setTimeout as pause } from 'node:timers/promises';

/** A trial only asks whether everything can still be measured: with a small ledger, once, and in haste. */
export const isTrial = process.argv.includes('--trial');

export const rounds = (values) => (isTrial ? values.slice(0, 1) : values);

/** For how many ms to watch something. */
export const watched = (ms) => (isTrial ? ms / 10 : ms);

/** What is measured next should find the page with nothing to do. */
export const rest = (ms) => pause(watched(ms));

/** Whole on any day, while the present year may have just begun. */
export const lastYear = new Date().getFullYear() - 1;

const LONGEST_MS = 60_000;

/** Takes a figure in the page: none if what it waits for never happens. */
export function measureIn(page, measure, value) {
  return Promise.race([page.evaluate(measure, value), pause(LONGEST_MS, NaN, { ref: false })]);
}
