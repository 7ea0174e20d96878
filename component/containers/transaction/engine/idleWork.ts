const sliceLength = 250;
/** Somebody may press a key at any moment, and the browser gives up to 50 ms. */
const longestStandMs = 6;

/**
 * Goes through a long list while the page has nothing else to do. A newer list
 * takes the older one's place.
 */
export class IdleWork<Item> {
  #list: readonly Item[] = [];
  #position = 0;
  #request = 0;

  constructor(private readonly work: (slice: Item[]) => void) {}

  start(list: readonly Item[]): void {
    if (list === this.#list) return;
    this.#list = list;
    this.#position = 0;
    this.#continue();
  }

  #continue(): void {
    cancelIdleCallback(this.#request);
    this.#request = requestIdleCallback((deadline) => {
      const end = performance.now() + longestStandMs;
      while (this.#position < this.#list.length && deadline.timeRemaining() > 2 && performance.now() < end) {
        this.work(this.#list.slice(this.#position, this.#position + sliceLength));
        this.#position += sliceLength;
      }
      if (this.#position < this.#list.length) this.#continue();
    });
  }
}
