/*
 * Turns an action name from the host into one the page knows. Both readers share `readAction`,
 * which trims the text and looks it up in the reader's own list; an unknown name gives null, which
 * makes the bridge drop the notice.
 */
import type { ShortcutAction, ToolbarAction } from '../records.ts';

const TOOLBAR_MENU_ACTIONS: readonly string[] = [
  'about',
  'bugReport',
  'documentation',
  'help',
  'logout',
  'monthlyReport',
  'recentChanges',
  'settings',
] satisfies ToolbarAction[];

const SHORTCUT_ACTIONS: readonly string[] = ['restEasyEntry'] satisfies ShortcutAction[];

export function readToolbarAction(value: unknown): ToolbarAction | null {
  return readAction(value, TOOLBAR_MENU_ACTIONS) as ToolbarAction | null;
}

export function readShortcutAction(value: unknown): ShortcutAction | null {
  return readAction(value, SHORTCUT_ACTIONS) as ShortcutAction | null;
}

function readAction(value: unknown, allowed: readonly string[]): string | null {
  const action = String(value ?? '').trim();
  return allowed.includes(action) ? action : null;
}
