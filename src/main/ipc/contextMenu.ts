/*
 * Tells the page's workspace where to draw a context menu, and carries out the item that it
 * reports back. When a menu opens, its misspelled word is remembered together with the page and
 * the time; a later spelling action is held against that memory. Requests of an unknown form
 * throw, while well-formed ones that come too late or from a window that is gone get false.
 */
import { CONTEXT_MENU_ACTIONS, MAX_CONTEXT_MENU_SUGGESTION_LENGTH, normaliseContextMenuSpellingContext } from '#bridge/checks/contextMenu';
import { isPlainRecord } from '#bridge/checks/plainRecord';
import type { ContextMenuAction, SpellingContext } from '#bridge/records';
import type { BridgeEvent, ContextMenuRequest, Platform, PlatformPage, PlatformWindow } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import { notifyPage } from './notifyPage.ts';

/** How long the words of a menu can be acted upon. */
const CONTEXT_MENU_METADATA_TTL_MS = 30_000;

type Desktop = Pick<Platform, 'bridge' | 'spellChecker' | 'windows'>;

/** The workspace draws the menu; what its items do happens here. */
export class ContextMenu {
  /** Of the last menu, if it was opened on a misspelled word. */
  private spelling: (SpellingContext & { createdAt: number; page: PlatformPage }) | null = null;

  constructor(
    private readonly platform: Desktop,
    private readonly refreshLumeto: () => void,
  ) {}

  enableContextMenuMetadata({ page }: PlatformWindow): void {
    page.on('context-menu', (request) => {
      const spelling = readSpelling(request);
      // Each menu replaces the last, whichever page it came from, and one without a misspelled
      // word sets null. An old word can't be corrected through a newer menu.
      this.spelling = spelling && { ...spelling, createdAt: Date.now(), page };
      notifyPage(page, 'context-menu:open', { isEditable: request.isEditable, spelling, x: request.x, y: request.y });
    });
  }

  registerContextMenuActions(): void {
    const { bridge } = this.platform;
    registerPrivilegedIpcHandler(bridge, 'context-menu:action', (event, action) => this.perform(event, action));
    registerPrivilegedIpcHandler(bridge, 'context-menu:spelling-action', (event, payload) => this.correct(event, payload));
  }

  private perform({ page }: BridgeEvent, value: unknown): boolean {
    // The cast below rests on this check, as the value comes from the page unverified.
    if (!CONTEXT_MENU_ACTIONS.includes(value)) throw new Error('Unsupported context menu action.');
    const action = value as ContextMenuAction;
    if (!this.isShown(page)) return false;
    if (action === 'reload') this.refreshLumeto();
    else page.edit(action);
    return true;
  }

  private correct({ page }: BridgeEvent, payload: unknown): boolean {
    if (!isPlainRecord(payload)) throw new Error('Unsupported spelling action payload.');
    const { action } = payload;
    if (action !== 'addToDictionary' && action !== 'replace') throw new Error('Unsupported spelling action.');
    const { spelling } = this;
    // With no spelling kept, the first comparison is false and createdAt is never read. An age of
    // 30,000 ms passes, 30,001 doesn't.
    const isCurrent = spelling?.page === page && Date.now() - spelling.createdAt <= CONTEXT_MENU_METADATA_TTL_MS;
    if (!isCurrent || !this.isShown(page)) return false;
    // The word is the one remembered here; a word in the payload would have no effect.
    if (action === 'addToDictionary') this.platform.spellChecker.addWord(spelling.misspelledWord);
    else replaceWord(page, payload.suggestion);
    // Also true when replaceWord found the suggestion unusable and left the text alone.
    return true;
  }

  private isShown(page: PlatformPage): boolean {
    // A window may be destroyed between the menu's opening and the click, and its page must then
    // not be edited.
    return this.platform.windows().some((window) => window.page === page && !window.isDestroyed());
  }
}

function readSpelling({ isEditable, misspelledWord, suggestions }: ContextMenuRequest): SpellingContext | null {
  return isEditable ? normaliseContextMenuSpellingContext({ misspelledWord, suggestions }) : null;
}

function replaceWord(page: PlatformPage, suggestion: unknown): void {
  // A missing suggestion becomes an empty string and is skipped, so a replacement never deletes
  // the word.
  const text = String(suggestion ?? '').trim();
  if (text && text.length <= MAX_CONTEXT_MENU_SUGGESTION_LENGTH) page.replaceMisspelling(text);
}
