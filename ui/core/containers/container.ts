/**
 * Base of every screen area. The container host constructs it with the element
 * that holds its markup, then awaits `onInit` and `afterInit`, and only then
 * loads the children it has to add.
 */
export class Container {
  /** The registry name. Every container declares its own: bundling changes class names. */
  static readonly containerId: string;

  constructor(_host: HTMLElement) {}

  onInit(): void | Promise<void> {}

  afterInit(): void | Promise<void> {}

  onDestroy(): void {}
}

/** Base of the background tasks that run for as long as the user is signed in. */
export class PollingTask {
  timeoutId: number | null = null;
  intervalId: number | null = null;

  constructor(readonly name: string) {}

  /** The timers start only once the first poll is through. */
  async onInit(): Promise<void> {
    await this.onPoll();
    await this.scheduleNext();
  }

  onPoll(): void | Promise<void> {
    throw new Error(`${this.name}: onPoll() not implemented`);
  }

  scheduleNext(): void | Promise<void> {}

  stop(): void {
    if (this.timeoutId !== null) window.clearTimeout(this.timeoutId);
    if (this.intervalId !== null) window.clearInterval(this.intervalId);
  }
}
