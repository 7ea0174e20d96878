import { spawnSync } from 'node:child_process';
import { Emitter } from '../../emitter.ts';
import type { Theme, ThemeSource } from '../../types.ts';

export class BrowserTheme extends Emitter<{ updated: void }> implements Theme {
  source: ThemeSource = 'system';
  private systemIsDark: boolean | null = null;

  constructor(private readonly forced: string | undefined) {
    super();
  }

  get isDark(): boolean {
    if (this.forced) return this.forced === 'dark';
    if (this.source !== 'system') return this.source === 'dark';
    this.systemIsDark ??= askSystem();
    return this.systemIsDark;
  }

  /** What pages are told; null lets them see the system's own choice. */
  get override(): 'light' | 'dark' | null {
    return this.source === 'system' && !this.forced ? null : this.isDark ? 'dark' : 'light';
  }

  setSource(source: ThemeSource): void {
    if (source === this.source) return;
    this.source = source;
    this.emit('updated');
  }

  systemChanged(isDark: boolean): void {
    if (isDark === this.systemIsDark) return;
    this.systemIsDark = isDark;
    if (this.source === 'system') this.emit('updated');
  }
}

/** The window needs its colour before there is a page that could tell. */
function askSystem(): boolean {
  const [command = '', ...values] = QUESTIONS[process.platform] ?? [];
  const { stdout } = spawnSync(command, values, { encoding: 'utf8', timeout: 500, windowsHide: true });
  return /dark|uint32 1|0x0\b/i.test(stdout ?? '');
}

const QUESTIONS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['defaults', 'read', '-g', 'AppleInterfaceStyle'],
  win32: ['reg', 'query', 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize', '/v', 'AppsUseLightTheme'],
  linux: [
    'gdbus',
    'call',
    '--session',
    '--dest=org.freedesktop.portal.Desktop',
    '--object-path=/org/freedesktop/portal/desktop',
    '--method=org.freedesktop.portal.Settings.Read',
    'org.freedesktop.appearance',
    'color-scheme',
  ],
};
