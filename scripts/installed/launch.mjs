import { spawn } from 'node:child_process';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const home = dirname(fileURLToPath(import.meta.url));
const stateFile = join(home, 'installation.json');
const readState = () => JSON.parse(readFileSync(stateFile, 'utf8'));

/** False for who may not write here: the builds are used as they are. */
function writeState(state) {
  try {
    writeFileSync(`${stateFile}.launch`, JSON.stringify(state));
    renameSync(`${stateFile}.launch`, stateFile);
    return true;
  } catch {
    return false;
  }
}

/** The build before takes over, and this one is not installed again. */
const goBack = ({ current, previous }) => writeState({ current: previous, refused: current });

// A new build is on trial, with a few starts left, until it says itself that it has got up.
const state = readState();
if (state.startsLeft === 0) goBack(state);
else if (state.startsLeft > 0) writeState({ ...state, startsLeft: state.startsLeft - 1 });

const { current } = readState();
process.once('exit', (code) => {
  const now = readState();
  const hasFailed = code !== 0 && now.current === current && now.startsLeft !== undefined;
  if (hasFailed && goBack(now)) spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore' }).unref();
});
await import(pathToFileURL(join(home, 'builds', current, 'start.mjs')));
