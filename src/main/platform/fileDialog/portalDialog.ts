/*
 * Asks the desktop for a file over a session bus connection made for this one dialog. After the
 * sign-in it checks the dialog's version if the folder matters, calls OpenFile, and waits for the
 * signal with the outcome, which leads to a path, null or an error. However it ends, the
 * connection is closed.
 */
import { fileURLToPath } from 'node:url';
import type { Call } from '../dbus/message.ts';
import { SessionBus } from '../dbus/sessionBus.ts';
import type { Value, Variant } from '../dbus/values.ts';
import type { FileDialog, FileDialogRequest } from './fileDialog.ts';

const DESKTOP = { destination: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' };
const FILE_CHOOSER = 'org.freedesktop.portal.FileChooser';
/**
 * Covers the way up to the reply to OpenFile, not the time the user takes to choose.
 */
const LONGEST_OPENING_MS = 5000;
const CHOSEN = 0;
const CLOSED = 1;

/** Patterns are compared letter by letter: "csv" becomes "*.[cC][sS][vV]". */
const patternOf = (extension: string): string =>
  `*.${[...extension].map((letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`).join('')}`;

/** Before this version of the dialog, desktops opened it where they liked. */
const OPENS_FOLDER_SINCE = 4;

/** The dialog of the desktop itself. It closes with the connection that asked for it. */
export const portalDialog =
  ({ opensFolder }: { opensFolder: boolean }): FileDialog =>
  async ({ signal, ...request }) => {
    // Desktops that can't start their dialogs may not say so.
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), LONGEST_OPENING_MS);
    let bus: SessionBus | undefined;
    try {
      // Either signal destroys the socket, which rejects whatever is being waited for at that
      // moment.
      bus = await SessionBus.open(AbortSignal.any([signal, patience.signal]));
      if (opensFolder && (await readVersion(bus)) < OPENS_FOLDER_SINCE) throw new Error('The file dialog of this desktop opens no folder');
      await bus.call(openFile(request));
      // The dialog has been accepted; a timer still running would close it under the user's hands.
      clearTimeout(timer);
      // The signal may arrive right behind the reply; the bus keeps it until it is asked for.
      const [outcome, results] = await bus.signal('Response');
      if (outcome === CLOSED) return null;
      // Any outcome but these two, or a choice without a file, ends in the error below.
      const uri = outcome === CHOSEN && firstUri(results);
      if (!uri) throw new Error('The desktop closed its file dialog');
      // Also decodes the escapes: "bank%20a.csv" becomes "bank a.csv".
      return fileURLToPath(uri);
    } finally {
      // For whatever failed before the reply came.
      clearTimeout(timer);
      bus?.close();
    }
  };

async function readVersion(bus: SessionBus): Promise<number> {
  const [version] = await bus.call({
    ...DESKTOP,
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    values: [FILE_CHOOSER, 'version'],
  });
  // The property comes wrapped in a variant.
  return Number((version as Variant).value);
}

function openFile({ title, confirmLabel, folder, kind, owner }: Omit<FileDialogRequest, 'signal'>): Call {
  // The folder goes as bytes with a closing zero rather than as a string.
  const options: [string, Variant][] = [
    ['accept_label', { signature: 's', value: confirmLabel }],
    ['modal', { signature: 'b', value: true }],
    ['filters', { signature: 'a(sa(us))', value: [[kind.name, [[0, patternOf(kind.extension)]]]] }],
    ['current_folder', { signature: 'ay', value: [...Buffer.from(`${folder}\0`)] }],
  ];
  // The window's number is written in hexadecimal: 255 gives "x11:ff".
  const parent = owner ? `x11:${owner.id.toString(16)}` : '';
  return { ...DESKTOP, interface: FILE_CHOOSER, member: 'OpenFile', signature: 'ssa{sv}', values: [parent, title, options] };
}

function firstUri(results: Value | undefined): string | undefined {
  // A dictionary is read as a list of pairs, so the name has to be searched for; only the first
  // file counts.
  const [, uris] = (results as [string, Variant][]).find(([name]) => name === 'uris') ?? [];
  return (uris?.value as string[] | undefined)?.[0];
}
