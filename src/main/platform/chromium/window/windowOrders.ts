/** What is seen so soon after an order may be old. */
const SETTLE_MS = 250;

interface Listeners {
  /** Before the first of several orders. */
  begin(): Promise<void>;
  /** The window has come to rest. */
  settled(): void;
}

/** What the window manager is to do with one window, one after the other. */
export class WindowOrders {
  /** Until the window has come to rest, what is seen of it doesn't count. */
  isChanging = false;
  private isOver = false;
  private last: Promise<unknown> = Promise.resolve();
  private settling: NodeJS.Timeout | undefined;

  constructor(private readonly listeners: Listeners) {}

  add(action: () => Promise<void>): void {
    clearTimeout(this.settling);
    if (!this.isChanging) this.last = this.last.then(() => this.listeners.begin());
    this.isChanging = true;
    const order = this.last.then(action).catch((error: Error) => {
      if (!this.isOver) console.warn('The window could not be changed:', error.message);
    });
    this.last = order;
    void order.then(() => {
      if (order === this.last && !this.isOver) this.settling = setTimeout(() => this.settle(), SETTLE_MS);
    });
  }

  /** The window has gone. */
  end(): void {
    this.isOver = true;
    clearTimeout(this.settling);
  }

  private settle(): void {
    this.isChanging = false;
    this.listeners.settled();
  }
}
