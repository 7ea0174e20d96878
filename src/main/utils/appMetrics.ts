/*
 * Reports the state of the process and its windows to a JSON file, if the environment names one.
 * Each write collects everything afresh and replaces the whole file: once at the start, then on a
 * timer, and a last time on quitting.
 */
import { loadavg, totalmem } from 'node:os';
import type { Platform, PlatformWindow } from '../platform/types.ts';
import { replaceFile } from './replaceFile.ts';

const METRICS_INTERVAL_MS = 2000;

type Desktop = Pick<Platform, 'isPackaged' | 'once' | 'shellVersion' | 'version' | 'windows'>;

/** Writes a snapshot of the host every two seconds, for whoever set LUMETO_APP_METRICS_FILE. */
export function startAppMetrics(platform: Desktop): void {
  const file = process.env.LUMETO_APP_METRICS_FILE?.trim();
  // Unset, empty and blank values all end here, with no timer and no listener left behind.
  if (!file) return;
  const write = (): void => {
    // Metrics are a side matter: a failed write is only warned about, and the next tick tries
    // again.
    try {
      replaceFile(file, `${JSON.stringify(collectMetrics(platform), null, 2)}\n`);
    } catch (error) {
      console.warn('Failed to write Lumeto app metrics:', error instanceof Error ? error.message : error);
    }
  };
  write();
  // `unref` keeps this timer alone from holding the process open.
  const timer = setInterval(write, METRICS_INTERVAL_MS).unref();
  platform.once('before-quit', () => {
    clearInterval(timer);
    write();
  });
}

function collectMetrics(platform: Desktop) {
  return {
    appVersion: platform.version,
    arch: process.arch,
    shellVersion: platform.shellVersion,
    isPackaged: platform.isPackaged,
    memoryUsage: process.memoryUsage(),
    runtimeVersion: process.versions.node,
    pid: process.pid,
    platform: process.platform,
    ppid: process.ppid,
    resourceUsage: process.resourceUsage(),
    system: { loadAverage: process.platform === 'win32' ? null : loadavg(), totalMemory: totalmem() },
    timestamp: new Date().toISOString(),
    uptimeSeconds: Math.round(process.uptime()),
    windows: platform.windows().map(describeWindow),
  };
}

/**
 * Copies plain values out of the window, since the result goes straight into `JSON.stringify`.
 */
function describeWindow(window: PlatformWindow) {
  return {
    bounds: window.getBounds(),
    focused: window.isFocused(),
    id: window.id,
    rendererPid: window.page.processId,
    title: window.getTitle(),
    visible: window.isVisible(),
  };
}
