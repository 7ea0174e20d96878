/** Layout rounds positions, so the same row may differ by a pixel from one measurement to the next. */
const rounding = 1;

/** Whole, since the browser can't scroll by parts of a pixel. */
function wholeAverage(heights: readonly number[]): number {
  return heights.length ? Math.max(1, Math.round(heights.reduce((sum, height) => sum + height) / heights.length)) : 0;
}

/**
 * How high each row of a long list is: as measured, or as high as those measured first were on average. The sums are
 * kept as a binary indexed tree, so that measuring a row costs no more in a long list than in a short one.
 */
export class RowHeights {
  #measured = new Float64Array(0);
  /** At each place the sum of the rows that end there, as many as the lowest bit of its number says. */
  #sums = new Float64Array(1);
  #estimate = 0;

  get isMeasured(): boolean {
    return this.#estimate > 0;
  }

  get total(): number {
    return this.offsetOf(this.#measured.length);
  }

  /** Rows keep their heights by position; `shift` rows were added in front. */
  resize(count: number, shift = 0): void {
    if (count === this.#measured.length && shift === 0) return;
    const next = new Float64Array(count).fill(NaN);
    next.set(this.#measured.subarray(0, Math.max(0, count - shift)), shift);
    this.#measured = next;
    this.#addUp();
  }

  /** True when a height changed. */
  record(heights: ReadonlyMap<number, number>): boolean {
    const changed = [...heights].filter(([index, height]) => !(Math.abs(this.#measured[index] - height) <= rounding));
    if (!this.#estimate) {
      this.#estimate = wholeAverage([...heights.values()].filter((height) => height > 0));
      this.#addUp();
    }
    for (const [index, height] of changed) {
      const growth = height - this.#heightOf(index);
      this.#measured[index] = height;
      for (let place = index + 1; place < this.#sums.length; place += place & -place) this.#sums[place] += growth;
    }
    return changed.length > 0;
  }

  /** Where a row starts; past the last one, the height of them all. */
  offsetOf(index: number): number {
    let offset = 0;
    for (let place = Math.min(index, this.#measured.length); place > 0; place -= place & -place) offset += this.#sums[place];
    return offset;
  }

  /** The row at a distance from the top; the number of rows at or past the end. */
  rowAt(distance: number): number {
    let row = 0;
    let rest = distance;
    for (let step = 2 ** Math.floor(Math.log2(this.#sums.length)); step >= 1; step /= 2) {
      if (!(this.#sums[row + step] <= rest)) continue;
      row += step;
      rest -= this.#sums[row];
    }
    return row;
  }

  #heightOf(index: number): number {
    const height = this.#measured[index];
    return Number.isNaN(height) ? this.#estimate || 1 : height;
  }

  #addUp(): void {
    this.#sums = new Float64Array(this.#measured.length + 1);
    for (let place = 1; place < this.#sums.length; place++) {
      this.#sums[place] += this.#heightOf(place - 1);
      const next = place + (place & -place);
      if (next < this.#sums.length) this.#sums[next] += this.#sums[place];
    }
  }
}
