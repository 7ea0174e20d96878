const firstWaitMs = 5000;
const longestWaitMs = 60_000;

export function delayBeforeRetry(earlierFailures: number): number {
  return Math.min(longestWaitMs, firstWaitMs * 2 ** earlierFailures);
}

/** Asks again for what could not be read: soon at first, later once a minute. */
export class Retry {
  private timer: number | undefined;
  private failures = 0;

  constructor(private readonly ask: () => unknown) {}

  /** Call it with the outcome of every attempt. */
  note(hasFailed: boolean): void {
    this.stop();
    this.failures = hasFailed ? this.failures + 1 : 0;
    if (hasFailed) this.timer = window.setTimeout(this.ask, delayBeforeRetry(this.failures - 1));
  }

  stop(): void {
    window.clearTimeout(this.timer);
  }
}
