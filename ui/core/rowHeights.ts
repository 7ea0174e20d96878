/** Layout rounds positions, so the same row may differ by a pixel from one measurement to the next. */
const rounding = 1;

/** Whole, since the browser can't scroll by parts of a pixel. */
function wholeAverage(heights: readonly number[]): number {
  return heights.length ? Math.max(1, Math.round(heights.reduce((sum, height) => sum + height) / heights.length)) : 0;
}

/** How high each row of a long list is: as measured, or as high as those measured first were on average. */
export class RowHeights {
  #measured = new Float64Array(0);
  #offsets: Float64Array | null = null;
  #estimate = 0;

  get isMeasured(): boolean {
    return this.#estimate > 0;
  }

  /** Rows keep their heights by position; `shift` rows were added in front. */
  resize(count: number, shift = 0): void {
    const next = new Float64Array(count).fill(NaN);
    next.set(this.#measured.subarray(0, Math.max(0, count - shift)), shift);
    this.#measured = next;
    this.#offsets = null;
  }

  /** True when a height changed. */
  record(heights: ReadonlyMap<number, number>): boolean {
    let changed = false;
    for (const [index, height] of heights) {
      if (Math.abs(this.#measured[index] - height) <= rounding) continue;
      this.#measured[index] = height;
      changed = true;
    }
    if (!this.#estimate) this.#estimate = wholeAverage([...heights.values()].filter((height) => height > 0));
    if (changed) this.#offsets = null;
    return changed;
  }

  /** Where each row starts, and at the end the height of them all. */
  get offsets(): Float64Array {
    if (this.#offsets) return this.#offsets;
    const offsets = new Float64Array(this.#measured.length + 1);
    this.#measured.forEach((height, index) => {
      offsets[index + 1] = offsets[index] + (Number.isNaN(height) ? this.#estimate || 1 : height);
    });
    this.#offsets = offsets;
    return offsets;
  }

  /** The row at a distance from the top; the number of rows at or past the end. */
  rowAt(distance: number): number {
    const { offsets } = this;
    let low = 0;
    let high = this.#measured.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (offsets[middle + 1] <= distance) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}
