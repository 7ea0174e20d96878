import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const RETRY_MS = 100;
const FILLING_MS = 1000;
const PATIENCE_MS = 10_000;

/** One process at a time; a lock whose owner has died is taken over. */
export async function withLock(file, action) {
  mkdirSync(dirname(file), { recursive: true });
  const started = Date.now();
  for (let isTold = false; !take(file); await pause(RETRY_MS)) {
    if (isTold || Date.now() - started < PATIENCE_MS) continue;
    isTold = true;
    console.log(`Waiting for process ${readOwner(file)} to finish the same work. If that isn't Lumeto, delete ${file}.`);
  }
  try {
    return await action();
  } finally {
    rmSync(file, { force: true });
  }
}

function take(file) {
  try {
    writeFileSync(file, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    if (!isHeld(file)) rmSync(file, { force: true });
    return false;
  }
}

/** The file is empty for the moment between its making and its filling, and for ever when the disk was full. */
function isHeld(file) {
  const owner = readOwner(file);
  if (owner) return isAlive(owner);
  const { mtimeMs = Date.now() } = statSync(file, { throwIfNoEntry: false }) ?? {};
  return Date.now() - mtimeMs < FILLING_MS;
}

function readOwner(file) {
  try {
    return Number(readFileSync(file, 'utf8'));
  } catch {
    return 0;
  }
}

export function isAlive(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
