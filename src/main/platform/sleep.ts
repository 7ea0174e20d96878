const LOOK_MS = 5000;
const SLEPT_MS = 20_000;

/** No timer runs while the computer sleeps, so a look that comes much too late is the first one after it. */
export function watchSleep(onResume: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const late = Date.now() - last - LOOK_MS;
    last = Date.now();
    if (late > SLEPT_MS) onResume();
  }, LOOK_MS).unref();
}
