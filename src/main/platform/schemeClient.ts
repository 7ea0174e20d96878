import { execFile } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { settings } from '#settings';

/**
 * Has the system hand addresses of the scheme to this application. macOS asks for a
 * bundled application instead, and throw-away data folders leave the system alone.
 */
export function registerSchemeClient(scheme: string): void {
  const program = process.argv[1];
  if (!program || process.env.LUMETO_USER_DATA) return;
  // After the dashes nothing in an address can pass for an option.
  const command = [process.execPath, program, '--'];
  try {
    if (process.platform === 'linux') registerOnLinux(scheme, command);
  } catch (error) {
    console.warn(`The system keeps its own idea of "${scheme}:" addresses:`, error);
  }
  if (process.platform === 'win32') registerOnWindows(scheme, command);
}

function registerOnLinux(scheme: string, command: string[]): void {
  const folder = join(process.env.XDG_DATA_HOME ?? join(homedir(), '.local', 'share'), 'applications');
  const name = `${scheme}.desktop`;
  const entry = desktopEntry(scheme, command);
  if (readIfThere(join(folder, name)) === entry) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), entry);
  run('xdg-mime', 'default', name, `x-scheme-handler/${scheme}`);
}

export function desktopEntry(scheme: string, command: string[]): string {
  // A backslash and a quote count twice: once for the entry, once for the command line in it.
  const quote = (value: string): string =>
    `"${value
      .replace(/["`$\\]/g, '\\$&')
      .replaceAll('\\', '\\\\')
      .replaceAll('%', '%%')}"`;
  return `[Desktop Entry]
Type=Application
Name=${settings.appName}
Exec=${command.map(quote).join(' ')} %u
MimeType=x-scheme-handler/${scheme};
StartupWMClass=${settings.appName}
NoDisplay=true
`;
}

/** Starts what follows it without a console, which would stay for as long as the application. `lumeto.cmd` does the same. */
const WITHOUT_CONSOLE =
  "require('child_process').spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref()";

function registerOnWindows(scheme: string, [node = '', ...program]: string[]): void {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const open = [node, '-e', WITHOUT_CONSOLE, ...program, '%1'].map((value) => `"${value}"`).join(' ');
  run('reg', 'add', key, '/ve', '/d', `URL:${settings.appName}`, '/f');
  run('reg', 'add', key, '/v', 'URL Protocol', '/d', '', '/f');
  run('reg', 'add', `${key}\\shell\\open\\command`, '/ve', '/d', open, '/f');
}

/** Without the program the addresses don't reach the application, and everything else works. */
function run(program: string, ...values: string[]): void {
  execFile(program, values, { windowsHide: true }, () => {}).unref();
}

function readIfThere(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
