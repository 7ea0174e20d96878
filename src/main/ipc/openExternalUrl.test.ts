import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#settings';
import { setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { openExternalUrl } from './openExternalUrl.ts';

let platform: FakePlatform;
let window: FakeWindow;
let opened: string[];
let requested: unknown[];
let merchantMap: Record<string, unknown>;
let statusCode: number;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  [opened, requested, merchantMap, statusCode] = [[], [], {}, 200];
  platform = new FakePlatform();
  platform.openExternal = async (url?: string) => void opened.push(url!);
  window = new FakeWindow();
  setTrustedRendererWindow(window);
  openExternalUrl(platform, {
    requestLumeto: async (options) => {
      requested.push(options);
      return {
        body: JSON.stringify({ success: true, merchantMap }),
        statusCode,
        statusMessage: '',
        headers: { etag: '', 'retry-after': '' },
      };
    },
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  setTrustedRendererWindow(null);
});

const [domain] = settings.openBankingDomains;
const bank = `consent.${domain}`;

test.each([
  ['opens', `https://${bank}/start?id=1`],
  ['opens', `https://${domain}/`],
  ['opens', `https://${settings.apiHost}/portal`],
  ['opens', `https://${settings.websiteHost}/terms`],
  ['refuses', `http://${bank}/start`],
  ['refuses', `https://user@${bank}/start`],
  ['refuses', `https://not${domain}/`],
  ['refuses', `https://www.${settings.websiteHost}/`],
  ['refuses', 'http://localhost/'],
  ['refuses', 'file:///etc/passwd'],
  ['refuses', 'not an address'],
  ['refuses', `https://${bank}/${'x'.repeat(2048)}`],
])('%s %s', async (verdict, url) => {
  expect(await platform.bridge.invoke(window, 'open-external-url', url)).toBeUndefined();
  expect(opened).toEqual(verdict === 'opens' ? [url] : []);
});

test('opens pages of this computer in a development run only', async () => {
  platform.isPackaged = false;
  await platform.bridge.invoke(window, 'open-external-url', 'http://localhost:8080/');
  expect(opened).toEqual(['http://localhost:8080/']);
});

test('opens a merchant’s website, and none that leads into this computer or its network', async () => {
  const websites = {
    shop: 'http://shop.example./sale',
    port: 'https://shop.example:8443/',
    address: 'http://0x7f.1/',
    bracketed: 'http://[::1]/',
    printer: 'http://printer.local/',
    inner: 'http://a.localhost./',
    short: 'http://intranet/',
    login: 'https://me:secret@shop.example/',
    script: 'javascript:alert(1)',
  };
  merchantMap = Object.fromEntries(Object.entries(websites).map(([key, website]) => [key, { website }]));
  for (const key of [...Object.keys(websites), 'unknown', 'toString', '  ', 'x'.repeat(257)])
    expect(await platform.bridge.invoke(window, 'open-merchant-website', key), key).toBe(key === 'shop');
  expect(opened).toEqual([websites.shop]);
  expect(requested).toHaveLength(11);
});

test('opens no merchant’s website for a refused request or a page that has gone', async () => {
  merchantMap = { shop: { website: 'https://shop.example/' } };
  statusCode = 304;
  expect(await platform.bridge.invoke(window, 'open-merchant-website', 'shop')).toBe(false);
  statusCode = 200;
  const answer = platform.bridge.invoke(window, 'open-merchant-website', 'shop');
  setTrustedRendererWindow(null);
  expect(await answer).toBe(false);
  expect(opened).toEqual([]);
});
