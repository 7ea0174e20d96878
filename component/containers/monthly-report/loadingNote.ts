import { pause } from '#core/motion/motion';

/** Short waits need no words. */
const patienceMs = 180;
/** Words that show stay long enough to be read. */
const shortestMs = 1200;

/** Says that a report is on its way, once that takes a while. */
export class LoadingNote {
  #token = 0;
  #timer = 0;
  #shownAt = 0;

  get #note(): HTMLElement | null {
    return document.getElementById('monthlyReportLoading');
  }

  start(text: string): number {
    this.cancel();
    document.getElementById('monthlyReportLoadingText')!.textContent = text;
    this.#timer = window.setTimeout(() => {
      this.#shownAt = performance.now();
      this.#show(true);
    }, patienceMs);
    return this.#token;
  }

  async finish(token: number): Promise<void> {
    if (token !== this.#token) return;
    window.clearTimeout(this.#timer);
    const rest = this.#shownAt > 0 ? this.#shownAt + shortestMs - performance.now() : 0;
    if (rest > 0) await pause(rest);
    if (token === this.#token) this.cancel();
  }

  cancel(): void {
    this.#token += 1;
    this.#shownAt = 0;
    window.clearTimeout(this.#timer);
    this.#show(false);
  }

  #show(isShown: boolean): void {
    if (this.#note) this.#note.hidden = !isShown;
  }
}
