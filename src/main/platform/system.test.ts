/*
 * Runs the real opening code against a small `xdg-open` script of its own, which refuses mail
 * addresses and accepts all others.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openExternal } from './system.ts';

test.runIf(process.platform === 'linux')('an address counts as opened only when the system has something to open it with', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-opener-'));
  const opener = join(folder, 'xdg-open');
  // Exit code 3 makes the promise reject; any other address ends with 0.
  writeFileSync(opener, '#!/bin/sh\ncase "$1" in mailto:*) exit 3;; esac\n');
  chmodSync(opener, 0o755);
  // This folder stands first, so its script is found before an installed opener.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  await expect(openExternal('https://example.org/')).resolves.toBeUndefined();
  await expect(openExternal('mailto:someone@example.org')).rejects.toThrow('found nothing');
});
