import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { installPackages, isOnPath } from './system.mjs';

const PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox' };

/** How many journeys run side by side: each starts the whole application, which keeps about two cores busy. */
export const journeysAtOnce = Math.max(1, availableParallelism() >> 1);

/** Screens for the tests of the window, so that these neither need nor disturb anybody's, nor each other's. */
export async function openTestDisplays(count) {
  const names = [];
  const processes = [];
  const close = () => processes.forEach((one) => one.kill());
  if (!canOpenDisplays()) return { names, close };
  // However this process ends, nothing of the screens stays behind.
  process.once('exit', close);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(1));
  // One after the other, or two may settle on the same number.
  for (let opened = 0; opened < count; opened += 1) {
    const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    processes.push(server);
    const [number] = await Promise.race([once(server.stdio[3], 'data'), once(server, 'exit').then(() => [])]);
    if (!number) {
      console.warn('Xvfb could not start, so the tests of the window itself are left out: try "Xvfb :99" by hand.');
      return { names: [], close };
    }
    const name = `:${String(number).trim()}`;
    processes.push(spawn('openbox', [], { stdio: 'ignore', env: { ...process.env, DISPLAY: name } }));
    names.push(name);
  }
  return { names, close };
}

function canOpenDisplays() {
  if (process.platform !== 'linux') return false;
  const missing = () => Object.keys(PROGRAMS).filter((program) => !isOnPath(program));
  if (missing().length > 0) installPackages(...missing().map((program) => PROGRAMS[program]));
  if (missing().length === 0) return true;
  console.warn(`Without ${missing().join(' and ')} the tests of the window itself are left out.`);
  return false;
}
