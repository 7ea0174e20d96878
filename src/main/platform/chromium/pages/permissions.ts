import { toPageUrl } from '../../address.ts';
import type { PermissionRequest } from '../../types.ts';
import type { Browser } from '../browser/browser.ts';
import type { Page } from './page.ts';

type PermissionRule = (request: PermissionRequest) => boolean;

/** The host's names for what a page may ask, with the browser's. */
const PERMISSIONS: Record<string, object> = {
  'clipboard-sanitized-write': { name: 'clipboard-write' },
  'clipboard-read': { name: 'clipboard-read' },
  geolocation: { name: 'geolocation' },
  notifications: { name: 'notifications' },
  camera: { name: 'camera' },
  microphone: { name: 'microphone' },
  midi: { name: 'midi' },
  'midi-sysex': { name: 'midi', sysex: true },
  'background-sync': { name: 'background-sync' },
  'persistent-storage': { name: 'persistent-storage' },
  sensors: { name: 'accelerometer' },
  'screen-wake-lock': { name: 'screen-wake-lock' },
  'display-capture': { name: 'display-capture' },
  'idle-detection': { name: 'idle-detection' },
  'storage-access': { name: 'storage-access' },
  'window-management': { name: 'window-management' },
  'local-fonts': { name: 'local-fonts' },
  'keyboard-lock': { name: 'keyboard-lock' },
  'pointer-lock': { name: 'pointer-lock' },
  fullscreen: { name: 'fullscreen' },
};

/** The browser can't ask for each request, so it is told the rule's answers for the page a window shows. All else is refused. */
export class Permissions {
  constructor(
    private readonly browser: Browser,
    private readonly rule: PermissionRule,
  ) {
    for (const permission of Object.values(PERMISSIONS)) this.set(permission, false);
  }

  settle(page: Page): void {
    const requestingUrl = page.mainFrame.url;
    const { origin } = new URL(toPageUrl(requestingUrl));
    if (origin === 'null') return;
    for (const [permission, descriptor] of Object.entries(PERMISSIONS)) {
      this.set(descriptor, this.allows({ permission, page, isMainFrame: true, requestingUrl }), origin);
    }
  }

  private allows(request: PermissionRequest): boolean {
    try {
      return this.rule(request);
    } catch {
      return false;
    }
  }

  private set(permission: object, isAllowed: boolean, origin?: string): void {
    this.browser.order('Browser.setPermission', { permission, setting: isAllowed ? 'granted' : 'denied', origin });
  }
}
