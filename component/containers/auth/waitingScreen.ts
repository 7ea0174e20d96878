import { UiElement } from '#core/elements/element';

const patienceMs = 600;

/** Where a sign-in by itself takes its time, the window says whose it is and what it waits for. */
export class WaitingScreen {
  private timer: number | undefined;

  constructor(private readonly host: HTMLElement) {}

  showSoon(): void {
    this.timer = window.setTimeout(() => {
      this.host.classList.add('isWaiting');
      new UiElement(this.host).show();
    }, patienceMs);
  }

  /** What shows already stays until something covers it. */
  cancel(): void {
    window.clearTimeout(this.timer);
  }

  /** Tells whether there was anything to give way. */
  giveWay(): boolean {
    this.cancel();
    const wasShown = this.host.classList.contains('isWaiting');
    this.host.classList.remove('isWaiting');
    return wasShown;
  }
}
