import { fadeOpacity, setOpacity, type Way } from './opacity';

const shownOpacity = 0.5;

const part = (id: string) => document.getElementById(id);

/** The progress bar below the logo, with its own pending hide. */
export class LoadingBar {
  private loadingBarHideTimer: number | undefined;
  /** Whoever shows or hides the bar takes the next value; steps of an older one stop. */
  private loadingBarHideToken = 0;

  cancelHide(): void {
    this.loadingBarHideToken++;
    window.clearTimeout(this.loadingBarHideTimer);
  }

  setProgress(percent: number, status = ''): void {
    const fill = part('loadingProgress');
    const line = part('subLoadingText');
    if (fill) fill.style.width = `${percent}%`;
    if (line) line.textContent = status;
  }

  /** In its place, but not to be seen yet. */
  prepare(): void {
    this.place(0);
  }

  show(): void {
    this.cancelHide();
    this.place(shownOpacity);
  }

  fadeIn(way: Way): void {
    this.show();
    fadeOpacity(part('loadingBar'), 0, shownOpacity, way);
  }

  remove(): void {
    this.cancelHide();
    const bar = part('loadingBar');
    if (bar) bar.style.display = 'none';
  }

  hide(delay = 500, fade = 100): void {
    this.cancelHide();
    const token = this.loadingBarHideToken;
    this.loadingBarHideTimer = window.setTimeout(() => {
      fadeOpacity(part('loadingBar'), shownOpacity, 0, { duration: fade, easing: 'ease-in' });
      this.loadingBarHideTimer = window.setTimeout(() => {
        if (token === this.loadingBarHideToken) this.remove();
      }, fade);
    }, delay);
  }

  private place(opacity: number): void {
    const bar = part('loadingBar');
    if (!bar) return;
    bar.style.display = 'block';
    setOpacity(bar, opacity);
  }
}
