import { uptime } from 'node:os';

const LOOK_MS = 5000;
const SLEPT_MS = 20_000;

/**
 * No timer runs while the computer sleeps, so a look that comes much too late is the first one after it. The system's
 * uptime goes on meanwhile, and doesn't jump when somebody puts the clock right.
 */
export function watchSleep(onResume: () => void, readUptime = uptime): void {
  const now = () => readUptime() * 1000;
  let last = now();
  setInterval(() => {
    const late = now() - last - LOOK_MS;
    last = now();
    if (late > SLEPT_MS) onResume();
  }, LOOK_MS).unref();
}
