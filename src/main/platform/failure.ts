import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { settings } from '#settings';
import { windowScript } from './powerShell.ts';

const APPLE_SCRIPT = 'on run {appName, reason}\ndisplay alert appName message reason as critical\nend run';
const POWERSHELL_SCRIPT = '[void][System.Windows.Forms.MessageBox]::Show($front, $env:LUMETO_FAILURE, $env:LUMETO_NAME)';

type Command = [program: string, ...values: string[]];

/** What is there to show a line of text with, the best first. */
function waysToTell(text: string): Command[] {
  const { appName } = settings;
  if (process.platform === 'darwin') return [['osascript', '-e', APPLE_SCRIPT, appName, text]];
  // With a console of its own: without any it ends before it has shown a thing.
  if (process.platform === 'win32') return [['cmd.exe', '/c', 'start', '', '/min', ...windowScript(POWERSHELL_SCRIPT)]];
  return [
    ['zenity', '--error', '--no-markup', `--title=${appName}`, `--text=${text}`],
    ['kdialog', '--title', appName, '--error', text],
    ['notify-send', '--urgency=critical', appName, text],
    ['xmessage', '-center', text],
  ];
}

/** Whoever started the application by its icon sees no terminal. Throw-away data folders leave the screen alone. */
export function tellFailure(text: string): void {
  if (process.stderr.isTTY || process.env.LUMETO_USER_DATA) return;
  const [program, ...values] = waysToTell(text).find(([name]) => isThere(name)) ?? [];
  if (!program) return;
  const env = { ...process.env, LUMETO_FAILURE: text, LUMETO_NAME: settings.appName };
  // Detached: the application ends at once, and Windows ends with it whatever else it has started.
  spawn(program, values, { detached: true, stdio: 'ignore', env, windowsHide: true })
    .once('error', () => {})
    .unref();
}

function isThere(program: string): boolean {
  return process.platform === 'win32' || (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)));
}
