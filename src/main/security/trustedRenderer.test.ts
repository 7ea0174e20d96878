import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Navigation, PermissionRequest } from '../platform/types.ts';
import { FakeFrame, FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import {
  clearTrustedRendererWindow,
  configureTrustedRenderer,
  installSessionPermissionSecurity,
  installWebContentsSecurity,
  isTrustedRendererUrl,
  registerPrivilegedIpcHandler,
  registerPrivilegedIpcListener,
  setTrustedRendererWindow,
} from './trustedRenderer.ts';

let platform: FakePlatform;
let window: FakeWindow;

beforeEach(async () => {
  platform = new FakePlatform();
  configureTrustedRenderer({ isPackaged: true });
  installWebContentsSecurity(platform);
  installSessionPermissionSecurity(platform);
  window = await platform.createWindow({ width: 380, height: 500, backgroundColour: '#000000' });
  setTrustedRendererWindow(window);
});

describe('addresses', () => {
  test.each([
    ['lumeto://app', true],
    ['lumeto://app/any/path?query', true],
    ['lumeto://app:8080/', false],
    ['lumeto://user@app/', false],
    ['lumeto://other/', false],
    ['https://app/', false],
    ['', false],
    [null, false],
  ])('of a packaged build: %s is trusted: %s', (url, isTrusted) => {
    expect(isTrustedRendererUrl(url)).toBe(isTrusted);
  });

  test.each([
    ['http://127.0.0.1:5556/other?query', true],
    ['http://127.0.0.1:5557/', false],
    ['https://127.0.0.1:5556/', false],
    ['http://user@127.0.0.1:5556/', false],
    ['lumeto://app/', false],
  ])('of a development run: %s is trusted: %s', (url, isTrusted) => {
    configureTrustedRenderer({ developmentUrl: 'http://127.0.0.1:5556', isPackaged: false });
    expect(isTrustedRendererUrl(url)).toBe(isTrusted);
  });

  test.each(['', 'file:///etc/passwd', 'http://user:secret@localhost/'])('refuse %j for a development run', (developmentUrl) => {
    expect(() => configureTrustedRenderer({ developmentUrl, isPackaged: false })).toThrow('Development renderer configuration is invalid.');
  });
});

describe('bridge calls', () => {
  const workspace = () => ({ page: window.page, frame: window.page.mainFrame });

  test.each<[string, () => ReturnType<typeof workspace>]>([
    ['a frame inside the workspace', () => ({ ...workspace(), frame: new FakeFrame('lumeto://app/', window.page.mainFrame) })],
    ['a page that shows another address', () => (Object.assign(window.page.mainFrame, { url: 'https://example.com/' }), workspace())],
    ['a frame that was taken out', () => (Object.assign(window.page.mainFrame, { detached: true }), workspace())],
    ['another window', () => ({ page: new FakeWindow().page, frame: new FakeWindow().page.mainFrame })],
    ['a window that has closed', () => (window.close(), workspace())],
    ['any window before one is trusted', () => (clearTrustedRendererWindow(), workspace())],
  ])('from %s are refused', async (_case, sender) => {
    const act = vi.fn(() => true);
    registerPrivilegedIpcHandler(platform.bridge, 'win:close', act);
    registerPrivilegedIpcListener(platform.bridge, 'win:drag:end', act);
    const event = sender();
    await expect(platform.bridge.invoke(event, 'win:close')).rejects.toThrow('IPC request was rejected.');
    platform.bridge.notify(event, 'win:drag:end');
    expect(act).not.toHaveBeenCalled();
  });

  test('from the workspace reach the handler, whose own failure reaches the page', async () => {
    registerPrivilegedIpcHandler(platform.bridge, 'changelog:mark-seen', (_event, version) => {
      if (version !== '1.2.3') throw new Error('No such version');
      return true;
    });
    await expect(platform.bridge.invoke(window, 'changelog:mark-seen', '1.2.3')).resolves.toBe(true);
    await expect(platform.bridge.invoke(window, 'changelog:mark-seen', '1')).rejects.toThrow('No such version');
  });

  test('keep the trusted window when another one closes', async () => {
    clearTrustedRendererWindow(new FakeWindow());
    registerPrivilegedIpcHandler(platform.bridge, 'win:min', () => true);
    await expect(platform.bridge.invoke(window, 'win:min')).resolves.toBe(true);
  });
});

describe('pages', () => {
  const navigation = (change: Partial<Navigation>): Navigation => ({
    page: window.page,
    frame: window.page.mainFrame,
    isMainFrame: true,
    url: 'lumeto://app/',
    ...change,
  });

  test('may reload the workspace and go nowhere else', () => {
    const { rules } = window.page;
    expect(rules?.navigate(navigation({}))).toBe(true);
    expect(rules?.navigate(navigation({ url: 'lumeto://app/index.html' }))).toBe(false);
    expect(rules?.navigate(navigation({ url: 'lumeto://app/?query' }))).toBe(false);
    expect(rules?.navigate(navigation({ url: 'https://example.com/' }))).toBe(false);
    expect(rules?.navigate(navigation({ isMainFrame: false, frame: new FakeFrame('lumeto://app/', window.page.mainFrame) }))).toBe(false);
    expect(rules?.redirect(navigation({}))).toBe(false);
    expect(rules?.openWindow('lumeto://app/')).toBe(false);
    expect(rules?.embed('lumeto://app/')).toBe(false);
  });

  test('get one permission: writing to the clipboard from the workspace itself', () => {
    const asks = (change: Partial<PermissionRequest>) =>
      platform.permissionRule({
        permission: 'clipboard-sanitized-write',
        page: window.page,
        isMainFrame: true,
        requestingUrl: 'lumeto://app',
        ...change,
      });
    expect(asks({})).toBe(true);
    expect(asks({ permission: 'clipboard-read' })).toBe(false);
    expect(asks({ isMainFrame: false })).toBe(false);
    expect(asks({ requestingUrl: 'https://example.com' })).toBe(false);
    expect(asks({ page: null })).toBe(false);
  });
});
