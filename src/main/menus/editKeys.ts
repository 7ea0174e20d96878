import { notifyPage } from '../ipc/notifyPage.ts';
import type { ClaimedKey, EditCommand, PlatformWindow } from '../platform/types.ts';

const LETTERS: Record<string, EditCommand> = { A: 'selectAll', C: 'copy', V: 'paste', X: 'cut' };

/** Text is edited the same way everywhere, and no page listener can get between. */
export function enableEditShortcuts({ page }: PlatformWindow, system = process.platform): void {
  const modifier = system === 'darwin' ? 'Command' : 'Control';
  const sendShortcutAction = (): void => notifyPage(page, 'app-shortcut:action', 'restEasyEntry');
  const edits = Object.entries(LETTERS).flatMap(([letter, press]): ClaimedKey[] => [
    { keys: `${modifier}+${letter}`, press },
    { keys: `${modifier}+Shift+${letter}`, press },
  ]);
  page.claimKeys([
    ...edits,
    { keys: `${modifier}+Z`, press: 'undo' },
    { keys: `${modifier}+Shift+Z`, press: 'redo' },
    { keys: `${modifier}+R`, press: sendShortcutAction },
    { keys: `${modifier}+KeyR`, press: sendShortcutAction },
  ]);
}

export function enableReloadShortcut({ page }: PlatformWindow, refreshLumeto: () => void): void {
  const held = ['Alt+Shift', 'Alt+Control+Shift', 'Alt+Command+Shift'];
  page.claimKeys(held.flatMap((modifiers) => [`${modifiers}+R`, `${modifiers}+KeyR`]).map((keys) => ({ keys, press: refreshLumeto })));
}
