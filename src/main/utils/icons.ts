/*
 * Finds icon files on disk and puts the one for the present theme and system on windows. It does
 * not follow theme changes itself, so a caller has to run it again.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform, PlatformWindow } from '../platform/types.ts';

type IconHome = Pick<Platform, 'appPath' | 'isPackaged'>;

export function resolveIcon({ appPath, isPackaged }: IconHome, fileName: string): string | undefined {
  // Order matters, as the first existing file wins.
  const folders = isPackaged ? [appPath, join(appPath, 'build')] : [join(appPath, 'build'), join(process.cwd(), 'build')];
  return folders.map((folder) => join(folder, fileName)).find((file) => existsSync(file));
}

/** Gives one window, or every one, the icon that suits the theme shown now. */
export function setAppAndWindowIcon(platform: IconHome & Pick<Platform, 'theme' | 'windows'>, window?: PlatformWindow): void {
  const theme = platform.theme.isDark ? 'dark' : 'light';
  const variant = process.platform === 'darwin' ? `${theme}-macos` : theme;
  // On macOS in dark mode this looks for `lumeto-dark-macos.png`, then `lumeto.png`. With neither,
  // windows keep the icon they have.
  const icon = resolveIcon(platform, `lumeto-${variant}.png`) ?? resolveIcon(platform, 'lumeto.png');
  if (!icon) return;
  const windows = window ? [window] : platform.windows();
  windows.filter((each) => !each.isDestroyed()).forEach((each) => each.setIcon(icon));
}
