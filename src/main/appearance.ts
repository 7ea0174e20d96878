import { isAppearancePreference, requireAppearancePreference } from '#bridge/checks/appearance';
import type { AppearancePreference, AppearanceState } from '#bridge/records';
import { notifyPage } from './ipc/notifyPage.ts';
import type { Platform, PlatformWindow } from './platform/types.ts';
import { registerPrivilegedIpcHandler } from './security/trustedRenderer.ts';
import { setAppAndWindowIcon } from './utils/icons.ts';
import type { SettingsStore } from './utils/settingsStore.ts';

export interface Appearance {
  getAppearance(): AppearanceState;
  getAppearanceBackground(): string;
  /** Makes a window follow the theme until it closes. */
  attachAppearanceWindow(window: PlatformWindow): void;
}

type Desktop = Pick<Platform, 'appPath' | 'bridge' | 'isPackaged' | 'theme' | 'windows'>;

export function initialiseAppearance(platform: Desktop, store: SettingsStore): Appearance {
  const attachedWindows = new Set<PlatformWindow>();
  const stored = store.get('appearance');
  let preference: AppearancePreference = isAppearancePreference(stored) ? stored : 'dark';

  const getAppearance = (): AppearanceState => ({ preference, theme: platform.theme.isDark ? 'dark' : 'light' });
  const getAppearanceBackground = (): string => (platform.theme.isDark ? '#000000' : '#ffffff');

  const publishAppearance = (): void => {
    setAppAndWindowIcon(platform);
    for (const window of attachedWindows) {
      if (window.isDestroyed()) continue;
      window.setBackgroundColour(getAppearanceBackground());
      notifyPage(window.page, 'appearance:changed', getAppearance());
    }
  };

  const setAppearance = (value: unknown): AppearanceState => {
    const chosen = requireAppearancePreference(value);
    store.set('appearance', chosen);
    preference = chosen;
    platform.theme.setSource(chosen);
    publishAppearance();
    return getAppearance();
  };

  platform.theme.setSource(preference);
  platform.theme.on('updated', publishAppearance);
  setAppAndWindowIcon(platform);
  registerPrivilegedIpcHandler(platform.bridge, 'appearance:get', getAppearance);
  registerPrivilegedIpcHandler(platform.bridge, 'appearance:set', (_event, value) => setAppearance(value));

  return {
    getAppearance,
    getAppearanceBackground,
    attachAppearanceWindow(window) {
      attachedWindows.add(window);
      setAppAndWindowIcon(platform, window);
      window.page.on('loaded', () => {
        if (!window.isDestroyed()) notifyPage(window.page, 'appearance:changed', getAppearance());
      });
      window.once('closed', () => attachedWindows.delete(window));
    },
  };
}
