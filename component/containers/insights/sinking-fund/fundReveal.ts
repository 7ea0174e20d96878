/** Keeps all bars empty until their panel comes into view, and lets them grow then. */
export class FundReveal {
  #timer = 0;
  /** The loading screen says when; whatever draws meanwhile doesn't begin earlier. */
  #isLocked = false;

  /** `count` lets the amounts start from nothing. */
  constructor(private readonly count: () => void) {}

  hide(): void {
    this.stop();
    this.#setEmpty(true);
  }

  reveal(delay: number, { isLocked = false } = {}): void {
    if (this.#isLocked && !isLocked) return;
    this.hide();
    this.#isLocked = isLocked;
    this.#timer = window.setTimeout(() => {
      this.#isLocked = false;
      this.#setEmpty(false);
      this.count();
    }, delay);
  }

  stop(): void {
    this.#isLocked = false;
    window.clearTimeout(this.#timer);
  }

  #setEmpty(isEmpty: boolean): void {
    const shell = document.getElementById('sinkingFundShell');
    shell?.classList.toggle('isAwaitingReveal', isEmpty);
    // Or the bars would not notice that they had been empty.
    shell?.getBoundingClientRect();
  }
}
