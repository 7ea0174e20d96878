import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { settings } from '#settings';
import { Application } from './application.ts';

let application: Application;
let page: Page;
let inspector: CDPSession;
let strangerUrl: string;
const visits: string[] = [];
const stranger = createServer((request, response) => {
  visits.push(request.url ?? '');
  response.setHeader('content-type', 'text/html').end('<title>Elsewhere</title>');
});

beforeAll(async () => {
  await new Promise<void>((resolve) => stranger.listen(0, '127.0.0.1', resolve));
  strangerUrl = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  application = await Application.start();
  ({ page } = application);
  inspector = await page.context().newCDPSession(page);
  // The page's own policy would refuse much of this by itself; here the desktop has to.
  await inspector.send('Page.setBypassCSP', { enabled: true });
  await page.reload();
});

beforeEach(async () => {
  visits.length = 0;
  await page.evaluate(() => Object.assign(window, { isSameDocument: true }));
});

afterAll(async () => {
  stranger.close();
  await application.stop();
});

async function staysHere(): Promise<void> {
  await pause(400);
  expect(await page.evaluate(() => 'isSameDocument' in window)).toBe(true);
  expect(visits).toEqual([]);
}

test.each([
  ['a foreign address', () => `location.href = '${strangerUrl}/away'`],
  [
    'a form sent elsewhere',
    () =>
      `Object.assign(document.body.appendChild(document.createElement('form')), { action: '${strangerUrl}/form', method: 'post' }).submit()`,
  ],
  ['another document of its own', () => `location.href = '/index.html'`],
  ['its own document with a query', () => `location.href = '/?page=2'`],
  ['a document made of text', () => `location.href = URL.createObjectURL(new Blob(['<h1>made</h1>'], { type: 'text/html' }))`],
  ['an empty document', () => `location.href = 'about:blank'`],
  ['another program', () => `location.href = 'mailto:someone@example.org'`],
])('the page stays when it is sent to %s', async (_what, move) => {
  await page.evaluate(move());
  await staysHere();
});

test('the page may load itself again', async () => {
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  expect(await page.evaluate(() => 'isSameDocument' in window)).toBe(false);
  expect(page.url()).toBe('https://app.lumeto.localhost/');
});

test('no further window opens for the page', async () => {
  await page.evaluate((url) => {
    const link = Object.assign(document.createElement('a'), { href: url, target: '_blank', id: 'popUp', textContent: 'Open' });
    link.style.cssText = 'position: fixed; inset: 0; z-index: 2147483647';
    link.addEventListener('click', () => window.open(url));
    document.body.append(link);
  }, `${strangerUrl}/pop-up`);
  await page.click('#popUp');
  await page.evaluate(() => document.getElementById('popUp')?.remove());
  await staysHere();
  expect(page.context().pages()).toHaveLength(1);
});

test('nothing is embedded in the page', async () => {
  await page.evaluate((url) => {
    for (const [name, source] of [
      ['iframe', 'src'],
      ['embed', 'src'],
      ['object', 'data'],
    ] as const) {
      const element = document.createElement(name);
      element.setAttribute(source, `${url}/${name}`);
      document.body.append(element);
    }
  }, strangerUrl);
  await staysHere();
});

test('the page may write to the clipboard, and has no other permission', async () => {
  const states = await page.evaluate(async () => {
    const names = ['camera', 'clipboard-read', 'geolocation', 'microphone', 'midi', 'notifications', 'persistent-storage'];
    const query = async (name: string) => [name, (await navigator.permissions.query({ name: name as PermissionName })).state] as const;
    return Object.fromEntries(await Promise.all(names.map(query)));
  });
  expect(new Set(Object.values(states)), JSON.stringify(states)).toEqual(new Set(['denied']));
  // A window beside it has rules of its own.
  const guest = page.context().waitForEvent('page');
  await page.evaluate((url) => window.externalUrl?.openExternalUrl(url), `https://${settings.websiteHost}/legal/terms-and-conditions`);
  await (await guest).waitForLoadState();
  const attempt = (action: string) => page.evaluate(`${action}.then(() => 'allowed', (error) => error.name ?? error.message)`);
  expect(await attempt(`navigator.clipboard.writeText('Lumeto')`)).toBe('allowed');
  expect(await attempt(`navigator.clipboard.readText()`)).toBe('NotAllowedError');
  expect(await attempt(`new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject))`)).toContain('denied');
  await (await guest).close();
});

test('a bridge call is answered for the page itself, and refused for a frame inside it', async () => {
  await page.evaluate(() => document.body.append(document.createElement('iframe')));
  const transport = await readTransport();
  // The page's scripts never see the way to the desktop, so the inspector lays it open again, in every frame.
  await inspector.send('Runtime.addBinding', { name: transport.binding });
  const call = ({ binding, answers }: typeof transport): Promise<string> => {
    const frame = document.querySelector('iframe')?.contentWindow as unknown as Window & Record<string, (text: string) => void>;
    return new Promise((resolve) => {
      frame.addEventListener(answers, (event) => resolve((event as CustomEvent<string>).detail));
      frame[binding]?.(JSON.stringify({ kind: 'invoke', id: 1, channel: 'app:get-version', values: [] }));
    });
  };
  expect(JSON.parse(await page.evaluate(call, transport))).toEqual({ kind: 'failure', id: 1, message: 'IPC request was rejected.' });
  expect(await page.evaluate(() => 'systemInfo' in (document.querySelector('iframe')?.contentWindow ?? {}))).toBe(false);
  expect(await page.evaluate(() => window.systemInfo?.getAppVersion())).toBe('1.2.3');
});

/** The names are new at every start and stand only in the desktop's own script. */
async function readTransport(): Promise<{ binding: string; answers: string }> {
  const scripts: string[] = [];
  inspector.on('Debugger.scriptParsed', ({ scriptId }) => scripts.push(scriptId));
  await inspector.send('Debugger.enable');
  for (const scriptId of scripts) {
    const { scriptSource } = await inspector.send('Debugger.getScriptSource', { scriptId });
    const [, binding, answers] = /binding: "(\w+)",\s*answers: "(\w+)"/.exec(scriptSource) ?? [];
    if (binding && answers) return { binding, answers };
  }
  throw new Error("The desktop's script is not in the page");
}
