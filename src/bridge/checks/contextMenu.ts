/*
 * Checks context menu traffic in both directions. What the page sends, an action name or a
 * spelling choice, is refused by throwing; what the host sends to open the menu is reduced to
 * known fields, or to null when it can't be used. `readWord` serves both directions, so a
 * suggestion that was offered also passes when it returns as a replacement.
 */
import type { ContextMenuAction, ContextMenuOpenPayload, SpellingActionPayload, SpellingContext } from '../records.ts';
import { assertAllowedKeys, isPlainRecord } from './plainRecord.ts';

export const CONTEXT_MENU_ACTIONS: readonly unknown[] = [
  'copy',
  'cut',
  'paste',
  'redo',
  'reload',
  'selectAll',
  'undo',
] satisfies ContextMenuAction[];
export const MAX_CONTEXT_MENU_SUGGESTION_LENGTH = 80;
const MAX_SUGGESTIONS = 5;
const MAX_POSITION = 10_000;

export function requireContextMenuAction(action: unknown): ContextMenuAction {
  if (!CONTEXT_MENU_ACTIONS.includes(action)) throw new Error('Context menu action is not allowed');
  return action as ContextMenuAction;
}

export function normaliseContextMenuSpellingAction(payload: unknown): SpellingActionPayload {
  if (!isPlainRecord(payload)) throw new Error('Spelling action payload must be an object');
  assertAllowedKeys(payload, ['action', 'suggestion'], 'Spelling action payload');
  const action = String(payload.action ?? '');
  // Needs no word: a suggestion sent along is replaced by empty text, not refused.
  if (action === 'addToDictionary') return { action, suggestion: '' };
  if (action !== 'replace') throw new Error('Spelling action is not allowed');
  const suggestion = readWord(payload.suggestion);
  if (!suggestion) throw new Error('Spelling replacement is invalid');
  return { action, suggestion };
}

/** Null for a payload that no menu can be shown for. */
export function normaliseContextMenuOpenPayload(payload: unknown): ContextMenuOpenPayload | null {
  if (!isPlainRecord(payload)) return null;
  const x = Number(payload.x);
  const y = Number(payload.y);
  // A missing coordinate becomes NaN, which fails these comparisons; 0 and 10000 both pass.
  if (![x, y].every((position) => position >= 0 && position <= MAX_POSITION)) return null;
  return { isEditable: payload.isEditable === true, spelling: normaliseContextMenuSpellingContext(payload.spelling), x, y };
}

export function normaliseContextMenuSpellingContext(spelling: unknown): SpellingContext | null {
  if (!isPlainRecord(spelling)) return null;
  const misspelledWord = readWord(spelling.misspelledWord);
  if (!misspelledWord) return null;
  // Unusable suggestions go before the cut to five, so they take up no place: seven with two blank
  // ones still give five.
  const suggestions = Array.isArray(spelling.suggestions) ? spelling.suggestions.map(readWord).filter(Boolean) : [];
  return { misspelledWord, suggestions: suggestions.slice(0, MAX_SUGGESTIONS) };
}

/** Trimmed text, empty when it is too long to be one word. */
function readWord(value: unknown): string {
  const word = String(value ?? '').trim();
  return word.length <= MAX_CONTEXT_MENU_SUGGESTION_LENGTH ? word : '';
}
