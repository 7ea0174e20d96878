import type { Browser } from '../browser/browser.ts';
import type { Page } from './page.ts';

export const DEVELOPER_TOOLS = 'devtools:';

/** Runs in the page of the developer tools, whose own modules know how to show an element. */
const SHOW_ELEMENT = `async (backendNodeId) => {
  const { TargetManager, DOMModel } = await import('devtools://devtools/bundled/core/sdk/sdk.js');
  const { Revealer } = await import('devtools://devtools/bundled/core/common/common.js');
  for (let target; ; await new Promise((resolve) => setTimeout(resolve, 100))) {
    target = TargetManager.TargetManager.instance().primaryPageTarget();
    if (target) return Revealer.reveal(new DOMModel.DeferredDOMNode(target, backendNodeId));
  }
}`;

/** The browser's own, for one page. */
export class DeveloperTools {
  constructor(
    private readonly browser: Browser,
    private readonly page: Page,
  ) {}

  async toggle(): Promise<void> {
    const { targetId } = await this.send('Target.getDevToolsTarget');
    if (targetId) await this.browser.send('Target.closeTarget', { targetId });
    else await this.open();
  }

  async inspectCentre(): Promise<void> {
    // Before the tools open, as they may take a part of the window.
    const { cssLayoutViewport } = await this.page.ask<{ cssLayoutViewport: { clientWidth: number; clientHeight: number } }>(
      'Page.getLayoutMetrics',
    );
    const [x, y] = [cssLayoutViewport.clientWidth, cssLayoutViewport.clientHeight].map((length) => Math.floor(length / 2));
    await this.page.ask('DOM.enable');
    const { backendNodeId } = await this.page.ask<{ backendNodeId: number }>('DOM.getNodeForLocation', { x, y });
    const { sessionId } = await this.browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId: await this.open(),
      flatten: true,
    });
    await this.browser.send('Runtime.evaluate', { expression: `(${SHOW_ELEMENT})(${backendNodeId})`, awaitPromise: true }, sessionId);
    await this.browser.send('Target.detachFromTarget', { sessionId });
  }

  private async open(): Promise<string> {
    return (await this.send('Target.openDevTools', { panelId: 'elements' })).targetId!;
  }

  private send(method: string, params: object = {}): Promise<{ targetId?: string }> {
    return this.browser.send(method, { targetId: this.page.targetId, ...params });
  }
}
