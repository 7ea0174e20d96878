import type { FileDialog, FileDialogRequest } from '../fileDialog/fileDialog.ts';
import { appleScript, kdialog, powerShell, programDialog, zenity } from '../fileDialog/programDialogs.ts';
import type { FileChoice } from '../types.ts';
import { pageFileDialog } from './pageFileDialog.ts';
import type { Window } from './window/window.ts';

/** The best first. After them comes the browser's own, which takes neither our words nor our folder. */
const SYSTEM_DIALOGS: Partial<Record<NodeJS.Platform, FileDialog[]>> = {
  darwin: [programDialog(appleScript)],
  linux: [programDialog(zenity), programDialog(kdialog)],
  win32: [programDialog(powerShell)],
};

/** The dialog goes with the document that asked for it. */
export async function chooseFile({ page, asOwner }: Window, choice: FileChoice): Promise<string | null> {
  const document = new AbortController();
  const stops = [page.once('navigating', () => document.abort()), page.once('destroyed', () => document.abort())];
  const dialogs = [...(SYSTEM_DIALOGS[process.platform] ?? []), pageFileDialog(page)];
  try {
    return await showFirst(dialogs, { ...choice, owner: asOwner, signal: document.signal });
  } finally {
    stops.forEach((stop) => stop());
  }
}

async function showFirst([dialog, ...others]: FileDialog[], request: FileDialogRequest): Promise<string | null> {
  try {
    return (await dialog?.(request)) ?? null;
  } catch (error) {
    if (request.signal.aborted) return null;
    if (others.length === 0) throw error;
    return showFirst(others, request);
  }
}
