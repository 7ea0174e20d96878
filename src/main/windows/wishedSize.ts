import type { SettingsStore } from '../utils/settingsStore.ts';

/** The workspace opens at a size asked for at the start ("1440x900"), as if it had been left so. */
export function rememberWishedSize(store: SettingsStore, size = ''): void {
  const [, width, height] = /^(\d+)x(\d+)$/.exec(size) ?? [];
  if (!width || !height) return;
  store.set('mainWindow', { bounds: { x: 0, y: 0, width: Number(width), height: Number(height) }, isMaximized: false });
}
