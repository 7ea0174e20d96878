import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import {
  bindBridge,
  requestContextMenuAction,
  requestSpellingAction,
  type ContextMenuAction,
  type ContextMenuOpenPayload,
  type SpellingContext,
} from '#core/hostBridge';
import { isUnderTour } from '#core/service/tourGate';
import { getDocsKey } from './docsGuide';
import { deepActiveElement, deepElementFromPoint, editableAround } from './editableTarget';
import { updateActionStates, updateSpellingActions, writeShortcuts, type MenuContext } from './menuItems';
import { MenuKeys } from './menuKeys';

declare module '#core/eventBus' {
  interface Topics {
    'Docs:Open': { docsKey?: string };
  }
}

/** What stays free between the menu and the window's edges. */
const gutter = 8;

const pointerEvents = ['click', 'mousedown', 'mousemove', 'mouseup', 'pointerdown', 'pointermove', 'pointerup'];

interface Opening {
  target: Element | null;
  x: number;
  y: number;
  isEditable?: boolean;
  spelling?: SpellingContext | null;
}

/**
 * The workspace's own menu for whatever lies under the pointer. The focus and
 * the selection stay where they are while it is open, as its commands act on them.
 */
export class ContextMenu extends Container {
  static override readonly containerId = 'ContextMenu';

  private customContextMenu!: HTMLElement;
  private keys!: MenuKeys;
  private context: MenuContext | null = null;
  private detachHost: Remover | undefined;
  private readonly listening = new AbortController();

  override onInit(): void {
    this.customContextMenu = document.getElementById('customContextMenu')!;
    this.keys = new MenuKeys(
      this.customContextMenu,
      (item) => this.choose(item),
      () => this.close(),
    );
    writeShortcuts(this.customContextMenu);
    this.attachListeners(this.customContextMenu);
  }

  override onDestroy(): void {
    this.detachHost?.();
    this.listening.abort();
  }

  private attachListeners(menu: HTMLElement): void {
    const { signal } = this.listening;
    this.detachHost = bindBridge('contextMenu', 'onOpen')?.((payload) => this.openFromNative(payload));
    if (!this.detachHost) document.addEventListener('contextmenu', (event) => this.open(event), { signal });

    // From the window down the menu is the first to hear: panels close at keys and clicks outside of them.
    window.addEventListener('keydown', (event) => this.context && this.keys.press(event), { signal, capture: true });
    for (const type of pointerEvents)
      window.addEventListener(type, (event) => this.context && this.point(event as MouseEvent), { signal, capture: true });
    window.addEventListener('scroll', ({ target }) => target === menu || this.close(), { signal, capture: true, passive: true });
    // The edit keys never reach the menu: what it offers is out of date once one of them was pressed.
    for (const type of ['blur', 'copy', 'cut', 'input', 'paste', 'resize']) window.addEventListener(type, () => this.close(), { signal });
  }

  private point(event: MouseEvent): void {
    const { target, type } = event;
    if (!(target instanceof Element) || !this.customContextMenu.contains(target)) {
      if (type === 'pointermove') this.keys.mark(null);
      else if (type === 'pointerdown') this.close();
      return;
    }
    event.stopImmediatePropagation();
    const item = target.closest<HTMLButtonElement>('button:enabled');
    if (type === 'mousedown') event.preventDefault();
    else if (type === 'pointermove') this.keys.mark(item);
    else if (type === 'click' && item) this.choose(item);
  }

  private openFromNative({ x, y, ...known }: ContextMenuOpenPayload): void {
    this.openAt({ target: deepElementFromPoint(x, y) ?? deepActiveElement(), x, y, ...known });
  }

  private open(event: MouseEvent): void {
    event.preventDefault();
    this.openAt({ target: event.composedPath()[0] as Element, x: event.clientX, y: event.clientY });
  }

  private openAt({ target, x, y, isEditable = false, spelling = null }: Opening): void {
    // The page is locked, and the menu with it.
    if (this.customContextMenu.closest('[inert]')) return;
    // A menu of the menu: the host has forgotten by now what the open one was for.
    if (this.customContextMenu.contains(target)) return this.close();
    const isInTour = isUnderTour();
    const contextTarget = editableAround(target) ?? deepActiveElement();
    this.context = {
      target: contextTarget,
      isEditable: isEditable || editableAround(contextTarget) !== null,
      docsKey: isInTour ? null : getDocsKey(target),
      isInTour,
      spelling: spelling?.misspelledWord ? spelling : null,
    };
    updateActionStates(this.customContextMenu, this.context);
    updateSpellingActions(this.context.spelling);
    // Whatever is shown can be asked for its menu, other menus too: what is shown last lies above them.
    this.customContextMenu.hidePopover();
    this.customContextMenu.showPopover();
    this.position(x, y);
    this.customContextMenu.ariaHidden = 'false';
    this.customContextMenu.classList.add('isOpen');
  }

  private position(x: number, y: number): void {
    const { offsetWidth, offsetHeight, style } = this.customContextMenu;
    style.left = `${Math.max(gutter, Math.min(x, innerWidth - offsetWidth - gutter))}px`;
    style.top = `${Math.max(gutter, Math.min(y, innerHeight - offsetHeight - gutter))}px`;
  }

  private close(): void {
    if (!this.context) return;
    this.keys.mark(null);
    this.context = null;
    this.customContextMenu.ariaHidden = 'true';
    this.customContextMenu.classList.remove('isOpen');
    this.customContextMenu.hidePopover();
  }

  private choose(item: HTMLElement): void {
    const { context } = this;
    if (!context) return;
    const { contextMenuAction: action, contextMenuSpellingIndex: index } = item.dataset;
    if (context.isEditable && action !== 'docs') (context.target as HTMLElement | null)?.focus({ preventScroll: true });
    this.close();
    if (action === 'docs') EventBus.emit('Docs:Open', { docsKey: context.docsKey! });
    // No window of ours has a menu bar that could offer it.
    else if (action === 'about') EventBus.emit('About:Open');
    else if (action) void requestContextMenuAction(action as ContextMenuAction);
    else if (index) void requestSpellingAction({ action: 'replace', suggestion: context.spelling?.suggestions[Number(index)] });
    else void requestSpellingAction({ action: 'addToDictionary' });
  }
}
