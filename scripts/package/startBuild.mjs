import { spawn } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const home = dirname(fileURLToPath(import.meta.url));
const stateFile = join(home, 'installation.json');
const ownerFile = join(home, 'owner.pid');
const HASTY_SECONDS = 10;
const readState = () => JSON.parse(readFileSync(stateFile, 'utf8'));

/** Somebody else's process only happens to have the number of one that has ended. */
function isRunning(processId) {
  try {
    return processId > 0 && process.kill(processId, 0);
  } catch {
    return false;
  }
}

/** One process at a time may change the installation: the first of those that run, if its user may write here. */
function takeOwnership() {
  try {
    if (existsSync(ownerFile) && isRunning(Number(readFileSync(ownerFile, 'utf8')))) return false;
    rmSync(ownerFile, { force: true });
    writeFileSync(ownerFile, String(process.pid), { flag: 'wx', mode: 0o644 });
    return true;
  } catch {
    return false;
  }
}

/** False on a full disk, say: the builds are used as they are. */
function writeState(state) {
  try {
    writeFileSync(`${stateFile}.launch`, JSON.stringify(state), { flush: true, mode: 0o644 });
    renameSync(`${stateFile}.launch`, stateFile);
    return true;
  } catch {
    return false;
  }
}

/** The build before takes over, with the data from before the update, and this one is not installed again. */
const goBack = ({ current, previous }) => writeState({ current: previous, refused: current, hasGoneBack: true });

const isOwner = takeOwnership();
const state = readState();
// A new build is on trial, with a few starts left, until it says itself that it has got up.
if (isOwner && state.startsLeft === 0) goBack(state);
else if (isOwner && state.startsLeft > 0) writeState({ ...state, startsLeft: state.startsLeft - 1 });

const { current } = readState();
process.once('exit', (code) => {
  if (!isOwner) return;
  const now = readState();
  if (now.current !== current || now.startsLeft === undefined) return;
  // Whoever closes it within seconds has nothing against it; later it should have got up.
  if (code === 0 && process.uptime() < HASTY_SECONDS) writeState({ ...now, startsLeft: now.startsLeft + 1 });
  if (code === 0 || !goBack(now)) return;
  // The next process is the owner, though this one has not quite ended.
  rmSync(ownerFile, { force: true });
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref();
});
await import(pathToFileURL(join(home, 'builds', current, 'start.mjs')));
