import { afterEach, expect, test, vi } from 'vitest';
import {
  contactSupport,
  controlWindow,
  getDeviceId,
  isOnline,
  openExternalLink,
  openMerchantSite,
  readTrustState,
  requestContextMenuAction,
  requestWindowResize,
  stateFlag,
} from './hostBridge';

/** Only the members a test names exist, as with an older host. */
function offer(objects: Record<string, object>) {
  for (const [name, members] of Object.entries(objects)) vi.stubGlobal(name, members);
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  sessionStorage.clear();
});

test('without the host every wrapper has an answer', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  expect(await isOnline()).toBe(true);
  expect(await getDeviceId()).toBe('browser-hwid');
  expect(await contactSupport()).toBe(false);
  expect(await requestContextMenuAction('copy')).toBe(false);
  expect(await readTrustState()).toEqual({ hasAuth: false, hasTrustToken: false, hasTrustUser: false });
  await requestWindowResize({ width: 380 });
  expect(await openExternalLink('mailto:someone@lumeto.localhost')).toBe(false);
  expect(open).not.toHaveBeenCalled();
  expect(await openMerchantSite('shop', ' HTTPS://shop.example ')).toBe(true);
  expect(open).toHaveBeenCalledExactlyOnceWith('HTTPS://shop.example', '_blank', 'noopener,noreferrer');
});

test('a flag lasts for the session without the host', async () => {
  expect(await stateFlag('auth.onboarded')).toBeNull();
  expect(await stateFlag('auth.onboarded', true)).toBe(true);
  expect(await stateFlag('auth.onboarded')).toBe(true);
  sessionStorage.setItem('stateFlag.auth.onboarded', '{');
  expect(await stateFlag('auth.onboarded')).toBe(false);
});

test('a failing host means offline, untrusted, not opened', async () => {
  const fail = () => Promise.reject(new Error('IPC request was rejected.'));
  offer({ network: { checkOnline: fail, lumetoTrustState: fail }, externalUrl: { openExternalUrl: fail, openMerchantWebsite: fail } });
  expect(await isOnline()).toBe(false);
  expect((await readTrustState()).hasAuth).toBe(false);
  expect(await openMerchantSite('shop', 'https://shop.example')).toBe(false);
  await expect(openExternalLink('https://elsewhere.example')).rejects.toThrow('rejected');
});

test('an older host without merchant sites opens nothing', async () => {
  const openExternalUrl = vi.fn();
  offer({ externalUrl: { openExternalUrl } });
  expect(await openMerchantSite('shop', 'https://shop.example')).toBe(false);
  expect(openExternalUrl).not.toHaveBeenCalled();
});

test("the platform's own word for offline counts unless the caller distrusts it", async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  offer({ network: { checkOnline: async () => true } });
  expect(await isOnline()).toBe(false);
  expect(await isOnline({ trustNavigatorState: false })).toBe(true);
});

test('window commands reach the member bound to its object', () => {
  const win = {
    calls: 0,
    exitFullscreen() {
      this.calls++;
    },
  };
  offer({ win });
  controlWindow('exit-fullscreen');
  controlWindow('close');
  expect(win.calls).toBe(1);
});
