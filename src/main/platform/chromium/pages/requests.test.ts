import { expect, it } from 'vitest';
import type { Browser } from '../browser/browser.ts';
import { Page } from './page.ts';

it('A page that is slow to take its bridge loads nothing before', async () => {
  const asked: string[] = [];
  let takeScript = (): void => {};
  const send = (method: string): Promise<object> => {
    asked.push(method);
    return new Promise((resolve) => (method === 'Page.addScriptToEvaluateOnNewDocument' ? (takeScript = () => resolve({})) : resolve({})));
  };
  const browser = { listen() {}, order: send, send } as Partial<Browser> as Browser;
  const page = new Page(browser, 'target', 'session', { binding: 'desktop', answers: 'answers', source: '' });
  const loaded = page.load('lumeto://app/');
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(asked).not.toContain('Page.navigate');
  takeScript();
  await loaded;
  expect(asked).toContain('Page.navigate');
});
