import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { installPackages, isOnPath } from './system.mjs';

const PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox' };

/** A screen of their own for the tests of the window, so that they neither need nor disturb anybody's. */
export async function openTestDisplay() {
  if (process.platform !== 'linux') return () => {};
  const missing = () => Object.keys(PROGRAMS).filter((program) => !isOnPath(program));
  if (missing().length > 0) installPackages(...missing().map((program) => PROGRAMS[program]));
  if (missing().length > 0) {
    console.warn(`Without ${missing().join(' and ')} the tests of the window itself are left out.`);
    return () => {};
  }
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = await Promise.race([once(server.stdio[3], 'data'), once(server, 'exit').then(() => [])]);
  if (!number) {
    console.warn('Xvfb could not start, so the tests of the window itself are left out: try "Xvfb :99" by hand.');
    return () => {};
  }
  process.env.LUMETO_TEST_DISPLAY = `:${String(number).trim()}`;
  const manager = spawn('openbox', [], { stdio: 'ignore', env: { ...process.env, DISPLAY: process.env.LUMETO_TEST_DISPLAY } });
  const close = () => {
    manager.kill();
    server.kill();
  };
  // However this process ends, nothing of the screen stays behind.
  process.once('exit', close);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(1));
  return close;
}
