import { lstatSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from '../build.mjs';
import { isAlive } from '../setup/lock.mjs';
import { setUpBrowser, setUpPackages } from '../setup/setup.mjs';
import { readOptions } from './options.mjs';

const THROW_AWAY = 'lumeto-demo-';

try {
  const options = readOptions(process.argv.slice(2));
  // Nobody should wait for packages only to hear that the browser is missing.
  setUpBrowser();
  await setUpPackages();
  const folder = await build();
  prepareRun(options);
  await checkPort(Number(process.env.LUMETO_DEVTOOLS_PORT));
  if (options.dev) await servePage();
  await import(pathToFileURL(join(folder, 'main.js')).href);
} catch (error) {
  console.error(process.env.LUMETO_DEBUG ? error : error.message);
  process.exit(1);
}

/** The application itself reads its environment alone. */
function prepareRun({ demo, dev, headless, screenshot, size, theme, 'signed-out': isSignedOut }) {
  const { env } = process;
  const hasDisplay = process.platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
  if (!hasDisplay && !headless) console.log('There is no display, so Lumeto runs without a window. End it with Ctrl+C.');
  if (headless || !hasDisplay) env.LUMETO_HEADLESS = '1';
  if (size) env.LUMETO_SIZE = size;
  if (theme) env.LUMETO_THEME = theme;
  if (screenshot) env.LUMETO_SCREENSHOT = resolve(screenshot);
  if (dev) env.LUMETO_DEVELOPMENT = '1';
  if (demo && !isSignedOut) env.LUMETO_DEMO = '1';
  // An open port would let every program on this computer read the workspace.
  if (!demo && !dev) delete env.LUMETO_DEVTOOLS_PORT;
  if (demo && !env.LUMETO_USER_DATA) useThrowAwayProfile();
}

/** The browser itself goes without its tools then, and tells nobody. */
async function checkPort(port) {
  if (!port) return;
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
    server.close();
  } catch {
    console.warn(`No developer tools: port ${port} is in use. Choose another in LUMETO_DEVTOOLS_PORT.`);
  }
}

function useThrowAwayProfile() {
  // Nothing of it is left behind where the browser may write, either.
  const place = process.env.LUMETO_BROWSER_FOLDER || tmpdir();
  mkdirSync(place, { recursive: true });
  removeLeftProfiles(place);
  const folder = mkdtempSync(join(place, `${THROW_AWAY}${process.pid}-`));
  process.env.LUMETO_USER_DATA = folder;
  process.once('exit', () => removeProfile(folder));
}

function removeProfile(folder) {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
  } catch {
    // Its server may still be writing the ledger; the next run removes what is left.
  }
}

/** A run that was killed could not clean up after itself. */
function removeLeftProfiles(place) {
  const user = process.getuid?.() ?? 0;
  for (const name of readdirSync(place).filter((each) => each.startsWith(THROW_AWAY))) {
    const folder = join(place, name);
    const owner = parseInt(name.slice(THROW_AWAY.length), 10);
    const isLeft = owner && !isAlive(owner) && lstatSync(folder, { throwIfNoEntry: false })?.uid === user;
    if (isLeft) removeProfile(folder);
  }
}

async function servePage() {
  const { createServer } = await import('vite');
  const wished = process.env.LUMETO_DEV_URL ? { port: Number(new URL(process.env.LUMETO_DEV_URL).port) } : {};
  const server = await createServer({ server: { ...wished, strictPort: false }, logLevel: 'warn' });
  await server.listen();
  process.env.LUMETO_DEV_URL = server.resolvedUrls.local[0];
  console.log(`The page comes from ${process.env.LUMETO_DEV_URL} and follows your changes.`);
  console.log(`Charts and controls to try out are at ${process.env.LUMETO_DEV_URL}examples/`);
}
