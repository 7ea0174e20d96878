/** What belongs to the session and to the application itself, whatever the page shows. */
const ownAffairs = /^(?:csrfToken|userId|username|email|qem\..+)$/;

/** Shows another store, and keeps to itself what is changed. */
export class CoveredStorage implements Storage {
  /**
   * A string is a value set here, and null marks a removed key, so that the one below no longer
   * shows through. A key that is absent leaves the store below visible.
   */
  readonly #changed = new Map<string, string | null>();

  constructor(private readonly below: () => Storage) {}

  get length(): number {
    return this.#keys().length;
  }

  key(position: number): string | null {
    return this.#keys()[position] ?? null;
  }

  getItem(key: string): string | null {
    const changed = this.#changed.get(key);
    // Only undefined falls through to the store below; with `??` a removed key would come back.
    return changed === undefined ? this.below().getItem(key) : changed;
  }

  setItem(key: string, value: string): void {
    if (ownAffairs.test(key)) this.below().setItem(key, value);
    else this.#changed.set(key, String(value));
  }

  removeItem(key: string): void {
    if (ownAffairs.test(key)) this.below().removeItem(key);
    else this.#changed.set(key, null);
  }

  clear(): void {
    // `#keys` returns a new array, so removing while looping skips nothing. Keys matched by
    // `ownAffairs` really do leave the store below.
    for (const key of this.#keys()) this.removeItem(key);
  }

  #keys(): string[] {
    const below = this.below();
    const keys = Array.from({ length: below.length }, (_, position) => below.key(position)!);
    // With a and b below, b removed and c set, the set holds a, b, c and the filter leaves a, c.
    return [...new Set([...keys, ...this.#changed.keys()])].filter((key) => this.getItem(key) !== null);
  }
}
