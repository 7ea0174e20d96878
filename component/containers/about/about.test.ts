import { afterEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { About } from './about';
import page from './about.html?raw';

let about: About;
const { appVersion } = About;

const element = (id: string) => document.getElementById(id)!;
const isOpen = () => element('aboutContainer').ariaHidden === 'false';

function start(systemInfo?: Partial<typeof window.systemInfo>): void {
  window.systemInfo = systemInfo as typeof window.systemInfo;
  document.body.innerHTML = `<button id="opener"></button>${page}`;
  about = new About(document.body);
  about.onInit();
}

afterEach(() => {
  about.onDestroy();
  About.appVersion = appVersion;
  delete window.systemInfo;
});

test('opens when asked, takes the focus and gives it back', async () => {
  start();
  element('opener').focus();
  for (const close of [
    () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })),
    () => element('closeAboutContainer').click(),
    () => element('aboutContainer').click(),
    () => EventBus.emit('About:Close'),
  ]) {
    EventBus.emit('About:Open');
    expect(isOpen()).toBe(true);
    await vi.waitFor(() => expect(document.activeElement?.id).toBe('closeAboutContainer'));
    element('aboutDialog').click();
    expect(isOpen()).toBe(true);
    close();
    expect([isOpen(), document.activeElement?.id]).toEqual([false, 'opener']);
  }
});

test.each([
  ['1.2.3', { platform: 'darwin', getAppVersion: async () => '2.0.1' }, 'V 1.2.3', 'macOS'],
  ['0.0.0', { platform: 'win32', getAppVersion: async () => '2.0.1' }, 'V 2.0.1', 'Windows'],
  ['0.0.0', { platform: 'beos', getAppVersion: async () => '' }, 'V 0.0.0', 'Desktop'],
  ['0.0.0', { platform: 'linux', getAppVersion: () => Promise.reject(new Error('Gone')) }, 'V 0.0.0', 'Linux'],
  ['0.0.0', undefined, 'V 0.0.0', 'Desktop'],
])('a build of version %s with the host %j shows %s on %s', async (version, systemInfo, shownVersion, platform) => {
  About.appVersion = version;
  start(systemInfo);
  await vi.waitFor(() => expect(element('aboutAppVersion').textContent).toBe(shownVersion));
  expect(element('aboutPlatform').textContent).toBe(platform);
});

test('its version leads to the release notes', () => {
  start();
  const asked = vi.fn();
  const unsubscribe = EventBus.subscribe('Changelog:Open', asked);
  element('aboutAppVersion').click();
  unsubscribe();
  expect(asked.mock.calls[0]![0]).toEqual({ version: appVersion });
});
