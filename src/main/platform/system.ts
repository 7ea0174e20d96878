/*
 * Finds the user's folders, opens addresses and identifies the computer, with whatever each system
 * offers for it: environment variables, a settings file or a helper program. The functions keep no
 * state between calls and look at the platform each time. The application's name goes into both
 * the data folder's path and the machine id, so changing it changes both.
 */
import { execFile, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { settings } from '#settings';

const run = promisify(execFile);
const LONGEST_REFUSAL_MS = 1500;

export function userDataFolder(): string {
  if (process.env.LUMETO_USER_DATA) return process.env.LUMETO_USER_DATA;
  const home = homedir();
  const base = {
    darwin: join(home, 'Library', 'Application Support'),
    win32: process.env.APPDATA ?? join(home, 'AppData', 'Roaming'),
  }[process.platform as string];
  // `base` is undefined on Linux, which then takes the XDG folder or `~/.config`.
  return join(base ?? process.env.XDG_CONFIG_HOME ?? join(home, '.config'), settings.appName);
}

/** Linux desktops name them in the user's language, and let the user move them. */
export async function userFolder(name: 'documents' | 'downloads'): Promise<string> {
  const home = homedir();
  const [key, usual] = { documents: ['DOCUMENTS', 'Documents'], downloads: ['DOWNLOAD', 'Downloads'] }[name] as [string, string];
  const list = join(process.env.XDG_CONFIG_HOME ?? join(home, '.config'), 'user-dirs.dirs');
  // A list that can't be read counts as empty, which leads to the usual name in the home folder.
  const text = process.platform === 'linux' ? await readFile(list, 'utf8').catch(() => '') : '';
  const [, path] = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(text) ?? [];
  // With the home folder `/home/user`, `$HOME/Dokumente` becomes `/home/user/Dokumente`; an
  // absolute path stays as it is.
  return path ? path.replace(/^\$HOME(?=\/)/, home) : join(home, usual);
}

/** Resolves once the system has taken the address, or seems to: some openers stay for as long as what they open. */
export async function openExternal(url: string): Promise<void> {
  const [command = '', ...values] = { darwin: ['open'], win32: ['rundll32', 'url.dll,FileProtocolHandler'] }[
    process.platform as string
  ] ?? ['xdg-open'];
  await new Promise<void>((resolve, reject) => {
    const opener = spawn(command, [...values, url], { stdio: 'ignore', detached: true });
    opener.once('error', () => reject(new Error(`This system has no "${command}" to open an address with`)));
    opener.once('exit', (code) => (code ? reject(new Error(`"${command}" found nothing to open the address with`)) : resolve()));
    // Whatever comes first settles the promise: an opener still running after 1.5 seconds counts
    // as a success, and a later exit code changes nothing.
    setTimeout(resolve, LONGEST_REFUSAL_MS).unref();
    opener.unref();
  });
}

/** The same text at every start on this computer. */
export async function machineId(): Promise<string> {
  // Where reading the id fails, the host name takes its place, so renaming such a computer changes
  // the result.
  const id = await readMachineId().catch(() => hostname());
  return createHash('sha256').update(`${settings.appName} ${id}`).digest('hex');
}

async function readMachineId(): Promise<string> {
  if (process.platform === 'darwin') {
    const { stdout } = await run('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']);
    return /"IOPlatformUUID" = "([^"]+)"/.exec(stdout)?.[1] ?? hostname();
  }
  if (process.platform === 'win32') {
    const query = ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'];
    const { stdout } = await run('reg', query, { windowsHide: true });
    return /REG_SZ\s+(\S+)/.exec(stdout)?.[1] ?? hostname();
  }
  return (await readFile('/etc/machine-id', 'utf8')).trim() || hostname();
}
