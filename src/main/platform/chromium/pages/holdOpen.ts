import type { Page } from './page.ts';

const ASK_FIRST = 'onbeforeunload = (event) => event.preventDefault()';

/** The browser asks a page before it closes its window, if anybody has ever touched that page. */
export function holdOpen(page: Page, mayClose: () => boolean): void {
  page.on('navigating', () => page.order('Runtime.evaluate', { expression: ASK_FIRST, userGesture: true }));
  answerLeaving(page, mayClose);
}

/** Nobody else answers a page that asks whether it may stay, and its window would neither close nor go on. */
export function answerLeaving(page: Page, mayLeave: () => boolean): void {
  page.on('leaving', () => page.order('Page.handleJavaScriptDialog', { accept: mayLeave() }));
}

export function letGo(page: Page): void {
  page.order('Runtime.evaluate', { expression: 'onbeforeunload = null' });
}
