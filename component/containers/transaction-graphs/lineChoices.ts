import type { Chart } from 'chart.js';
import { getStored, tryStored } from '#core/state/storage';

/** Remembers by their names which lines of a chart the user has switched off. */
export class LineChoices {
  readonly #hidden: Set<string>;

  constructor(private readonly storageKey: string) {
    this.#hidden = new Set(readNames(storageKey));
  }

  isHidden(name: string): boolean {
    return this.#hidden.has(name);
  }

  /** After a click in the legend. Lines that the chart doesn't have now keep what was chosen for them. */
  takeFrom(chart: Chart, ignored: readonly number[] = []): void {
    for (const [index, { label = '' }] of chart.data.datasets.entries()) {
      if (ignored.includes(index)) continue;
      if (chart.isDatasetVisible(index)) this.#hidden.delete(label);
      else this.#hidden.add(label);
    }
    tryStored(this.storageKey, JSON.stringify([...this.#hidden]));
  }
}

function readNames(key: string): string[] {
  try {
    const names: unknown = JSON.parse(getStored(key) ?? '[]');
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [];
  } catch {
    return [];
  }
}
