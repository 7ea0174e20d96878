/*
 * Shows a file dialog by starting another program. One function for each program turns the request
 * into a command, its arguments and, for PowerShell, environment variables; programDialog runs
 * that and reads the path from the output. A closed dialog shows itself by a certain exit code or
 * by empty output and gives null, while other failures reject.
 */
import { execFile } from 'node:child_process';
import { windowScript } from '../powerShell.ts';
import type { FileDialog, FileDialogRequest } from './fileDialog.ts';

interface Program {
  command: string;
  values: string[];
  /** For a script: what it is told, so that nothing is ever pasted into its text. */
  env?: Record<string, string>;
  /** How it ends when the user closes the dialog; others then end well, without a word. */
  closedCode?: number;
}

/**
 * Error -128 is the user's cancelling; it becomes an empty answer and so null. Other errors make
 * osascript fail, which rejects.
 */
const APPLE_SCRIPT = `
on run {dialogTitle, startFolder, fileExtension}
  activate
  try
    return POSIX path of (choose file with prompt dialogTitle of type {fileExtension} default location (POSIX file startFolder as alias))
  on error number -128
    return ""
  end try
end run`;

/**
 * The output is set to UTF-8 because execFile decodes it as such. A cancelled dialog writes
 * nothing, which gives null.
 */
const POWERSHELL_SCRIPT = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$dialog = New-Object System.Windows.Forms.OpenFileDialog
$dialog.Title = $env:LUMETO_DIALOG_TITLE
$dialog.InitialDirectory = $env:LUMETO_DIALOG_FOLDER
$dialog.Filter = $env:LUMETO_DIALOG_FILTER
if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Out.Write($dialog.FileName) }`;

/**
 * The slash at the end makes zenity start inside the folder instead of taking its name for a file.
 * The filter lists both spellings, "*.csv *.CSV".
 */
export const zenity = ({ title, folder, kind, owner }: FileDialogRequest): Program => ({
  command: 'zenity',
  values: [
    '--file-selection',
    `--title=${title}`,
    `--filename=${folder}/`,
    `--file-filter=${kind.name} | *.${kind.extension} *.${kind.extension.toUpperCase()}`,
    ...(owner ? ['--modal'] : []),
  ],
  closedCode: 1,
});

/**
 * Here the window's number is written in decimal.
 */
export const kdialog = ({ title, folder, kind, owner }: FileDialogRequest): Program => ({
  command: 'kdialog',
  values: [
    ...(owner ? ['--attach', String(owner.id)] : []),
    '--title',
    title,
    '--getopenfilename',
    folder,
    `${kind.name} (*.${kind.extension} *.${kind.extension.toUpperCase()})`,
  ],
  closedCode: 1,
});

/**
 * What follows the script reaches its run handler as a list, in this order.
 */
export const appleScript = ({ title, folder, kind }: FileDialogRequest): Program => ({
  command: 'osascript',
  values: ['-e', APPLE_SCRIPT, title, folder, kind.extension],
});

export function powerShell({ title, folder, kind }: FileDialogRequest): Program {
  // The first part is the program, the rest its arguments; the texts travel in the environment.
  const [command, ...values] = windowScript(POWERSHELL_SCRIPT);
  const env = {
    LUMETO_DIALOG_TITLE: title,
    LUMETO_DIALOG_FOLDER: folder,
    LUMETO_DIALOG_FILTER: `${kind.name}|*.${kind.extension}`,
  };
  return { command, values, env };
}

/** A dialog that another program shows and whose answer it writes out. */
export const programDialog =
  (describe: (request: FileDialogRequest) => Program): FileDialog =>
  (request) => {
    // Without a code of its own, 0 stands for none: no failure then counts as closing.
    const { command, values, env, closedCode = 0 } = describe(request);
    // An `env` option replaces the whole environment, so the present one has to be copied in, PATH
    // included.
    const options = { env: { ...process.env, ...env }, signal: request.signal, windowsHide: true };
    return new Promise((resolve, reject) => {
      // The callback runs only after execFile has returned, so `untie` below is set by then.
      const { pid } = execFile(command, values, options, (error, output) => {
        untie?.();
        // Takes off one line break and no more, since blanks may belong to the name: "bank .csv
        // \n" keeps its last blank.
        const path = output.replace(/\r?\n$/, '');
        if (!error) resolve(path || null);
        else if (closedCode && error.code === closedCode) resolve(null);
        else reject(error);
      });
      // There is no process number when the program couldn't be started; the callback then gets
      // the error.
      const untie = pid === undefined ? undefined : request.owner?.tie(pid);
    });
  };
