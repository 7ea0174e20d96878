import { CONTEXT_MENU_ACTIONS, normaliseContextMenuSpellingContext } from '#bridge/checks/contextMenu';
import type { ContextMenuAction, SpellingContext } from '#bridge/records';
import type { BridgeEvent, ContextMenuRequest, Platform, PlatformPage, PlatformWindow } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import { notifyPage } from './notifyPage.ts';

type Desktop = Pick<Platform, 'bridge' | 'windows'>;

/** The workspace draws the menu; what its items do happens here. */
export class ContextMenu {
  constructor(
    private readonly platform: Desktop,
    private readonly refreshLumeto: () => void,
  ) {}

  enableContextMenuMetadata({ page }: PlatformWindow): void {
    page.on('context-menu', (request) => {
      notifyPage(page, 'context-menu:open', { isEditable: request.isEditable, spelling: readSpelling(request), x: request.x, y: request.y });
    });
  }

  registerContextMenuActions(): void {
    const { bridge } = this.platform;
    registerPrivilegedIpcHandler(bridge, 'context-menu:action', (event, action) => this.perform(event, action));
  }

  private perform({ page }: BridgeEvent, value: unknown): boolean {
    if (!CONTEXT_MENU_ACTIONS.includes(value)) throw new Error('Unsupported context menu action.');
    const action = value as ContextMenuAction;
    if (!this.isShown(page)) return false;
    if (action === 'reload') this.refreshLumeto();
    else page.edit(action);
    return true;
  }

  private isShown(page: PlatformPage): boolean {
    return this.platform.windows().some((window) => window.page === page && !window.isDestroyed());
  }
}

function readSpelling({ isEditable, misspelledWord, suggestions }: ContextMenuRequest): SpellingContext | null {
  return isEditable ? normaliseContextMenuSpellingContext({ misspelledWord, suggestions }) : null;
}
