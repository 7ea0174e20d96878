/*
 * Runs the metrics writer against a fake platform, a fake clock and a real temporary folder, and
 * reads the file back after each step.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { FakePlatform } from '../testing/fakePlatform.ts';
import { startAppMetrics } from './appMetrics.ts';

const folder = mkdtempSync(join(tmpdir(), 'lumeto-metrics-'));

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

test('replaces its file every two seconds, and once more when the application quits', async () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T10:00:00.000Z') });
  const file = join(folder, 'new/folder/metrics.json');
  // The blanks around the path must be trimmed, and its folders don't exist yet, so the writer has
  // to create them.
  vi.stubEnv('LUMETO_APP_METRICS_FILE', ` ${file} `);
  const platform = new FakePlatform();
  await platform.createWindow({ width: 380, height: 500, backgroundColour: '#000000' });
  const read = () => JSON.parse(readFileSync(file, 'utf8')) as { timestamp: string };

  startAppMetrics(platform);
  expect(read()).toMatchObject({ appVersion: '1.2.3', pid: process.pid, windows: [{ id: 1, rendererPid: 4321, visible: true }] });
  // Only the tick at 2000 ms falls within these 2500, hence a timestamp of 10:00:02.000.
  vi.advanceTimersByTime(2500);
  expect(read().timestamp).toBe('2026-01-05T10:00:02.000Z');
  platform.emit('before-quit');
  expect(read().timestamp).toBe('2026-01-05T10:00:02.500Z');
  // Two more ticks would fit in here, so an unchanged timestamp shows that quitting cleared the
  // timer.
  vi.advanceTimersByTime(5000);
  expect(read().timestamp).toBe('2026-01-05T10:00:02.500Z');
});
