import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium } from 'playwright-core';

const LONGEST_START_MS = 60_000;
const starter = resolve(import.meta.dirname, '../start.mjs');
const display = () => process.env.LUMETO_TEST_DISPLAY;

/** A program that opens a Chromium window, watched from outside through the browser's own port. */
async function open(program, values, browserFolder, env) {
  const portFile = join(browserFolder, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const child = spawn(program, values, { stdio: 'ignore', env: { ...process.env, DISPLAY: display() ?? '', ...env } });
  const ended = once(child, 'exit');
  const browser = await readPort(portFile)
    .then((port) => chromium.connectOverCDP(`http://127.0.0.1:${port}`))
    .catch((error) => {
      child.kill();
      throw error;
    });
  return {
    pid: child.pid,
    page: browser.contexts()[0].pages()[0],
    async close() {
      await browser.close();
      child.kill();
      await ended;
    },
  };
}

async function readPort(file) {
  for (const end = Date.now() + LONGEST_START_MS; Date.now() < end; await pause(20)) {
    try {
      const [port] = readFileSync(file, 'utf8').split('\n');
      if (port) return port;
    } catch {
      // Not there yet.
    }
  }
  throw new Error('No window has opened');
}

export function openLumeto(profile, values = [], env = {}) {
  const options = ['--demo', ...(display() ? [] : ['--headless']), ...values];
  return open(process.execPath, [starter, ...options], join(profile, 'browser'), {
    LUMETO_USER_DATA: profile,
    LUMETO_DEVTOOLS_PORT: '0',
    ...env,
  });
}

/** The least that the same browser can do: a window with one word in it. */
export function openBareWindow(profile) {
  const page = 'data:text/html,<title>Bare</title><body>Bare'.concat('<p>Bare'.repeat(20));
  const values = [
    `--app=${page}`,
    '--window-size=380,500',
    '--window-position=610,250',
    `--user-data-dir=${profile}`,
    '--no-first-run',
    '--test-type',
    '--password-store=basic',
    '--remote-debugging-port=0',
  ];
  if (process.getuid?.() === 0) values.push('--no-sandbox');
  if (!display()) values.push('--headless=new');
  return open(process.env.LUMETO_BROWSER, values, profile);
}
