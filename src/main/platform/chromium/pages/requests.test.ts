import { expect, it, vi } from 'vitest';
import { pageOrigin } from '../../address.ts';
import type { Browser } from '../browser/browser.ts';
import { Page } from './page.ts';
import { RequestGate } from './requests.ts';

it('a page that is slow to take its bridge gets no document before', async () => {
  const asked: string[] = [];
  let takeScript = (): void => {};
  const send = (method: string): Promise<object> => {
    asked.push(method);
    return new Promise((resolve) => (method === 'Page.addScriptToEvaluateOnNewDocument' ? (takeScript = () => resolve({})) : resolve({})));
  };
  let pause = (_request: object): void => {};
  const on = (_event: string, listener: typeof pause): void => void (pause = listener);
  const browser = { listen() {}, on, order: send, send } as unknown as Browser;
  const page = new Page(browser, 'target', 'session', { binding: 'desktop', answers: 'answers', source: '' });
  new RequestGate(
    browser,
    () => page,
    async () => ({ status: 200, headers: {}, body: Buffer.from('') }),
  );
  await page.load('lumeto://app/');

  pause({ requestId: '1', frameId: 'target', resourceType: 'Document', request: { url: `${pageOrigin}/`, headers: {} } });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(asked).not.toContain('Fetch.fulfillRequest');
  takeScript();
  await vi.waitFor(() => expect(asked).toContain('Fetch.fulfillRequest'));
});
