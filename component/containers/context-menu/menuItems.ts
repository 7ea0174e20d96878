import { UiElement } from '#core/elements/element';
import type { SpellingContext } from '#core/hostBridge';
import { html, type Markup } from '#core/markup';
import { docsLabel } from './docsGuide';
import { hasSelection } from './editableTarget';

/** What the menu was opened for. */
export interface MenuContext {
  /** The commands act on it. */
  target: Element | null;
  isEditable: boolean;
  docsKey: string | null;
  /** Whatever the menu opened would lie under the tour's shade. */
  isInTour: boolean;
  spelling: SpellingContext | null;
}

const macShortcuts: Record<string, string> = {
  undo: '⌘ + Z',
  redo: '⌘ + Shift + Z',
  cut: '⌘ + X',
  copy: '⌘ + C',
  paste: '⌘ + V',
  selectAll: '⌘ + A',
  reload: '⌥ + Shift + R',
};

const otherShortcuts: Record<string, string> = {
  undo: 'Ctrl + Z',
  redo: 'Ctrl + Y',
  cut: 'Ctrl + X',
  copy: 'Ctrl + C',
  paste: 'Ctrl + V',
  selectAll: 'Ctrl + A',
  reload: 'Alt + Shift + R',
};

export function writeShortcuts(menu: HTMLElement): void {
  const shortcuts = window.systemInfo?.platform === 'darwin' ? macShortcuts : otherShortcuts;
  for (const label of menu.querySelectorAll<HTMLElement>('[data-context-menu-shortcut]')) {
    label.textContent = shortcuts[label.dataset.contextMenuShortcut!] ?? '';
  }
}

export function updateActionStates(menu: HTMLElement, context: MenuContext): void {
  const enabled = actionStates(context);
  for (const item of menu.querySelectorAll<HTMLButtonElement>('[data-context-menu-action]')) {
    item.disabled = !enabled[item.dataset.contextMenuAction!];
    item.ariaDisabled = String(item.disabled);
  }
  showDocs(context.docsKey);
}

function actionStates({ target, isEditable, docsKey, isInTour }: MenuContext): Record<string, boolean> {
  // A password can be replaced, but never leaves its field.
  const canCopy = hasSelection(target) && !target?.matches('[type="password"]');
  return {
    copy: canCopy,
    cut: isEditable && canCopy,
    paste: isEditable,
    undo: isEditable,
    redo: isEditable,
    selectAll: isEditable || document.body.innerText.trim() !== '',
    docs: docsKey !== null,
    reload: true,
    about: !isInTour,
  };
}

function showDocs(key: string | null): void {
  for (const id of ['customContextMenuDocs', 'customContextMenuDocsSeparator']) document.getElementById(id)!.hidden = key === null;
  if (key !== null) UiElement.getId('customContextMenuDocsLabel').text(docsLabel(key));
}

export function updateSpellingActions(spelling: SpellingContext | null): void {
  document.getElementById('customContextMenuSpelling')!.hidden = spelling === null;
  if (!spelling) return;
  const { misspelledWord, suggestions } = spelling;
  const items = suggestions.length ? suggestions.map(suggestionMarkup) : [noSuggestions];
  UiElement.getId('customContextMenuSuggestions').html(html`${items}`);
  UiElement.getId('customContextMenuDictionaryLabel').text(`Add "${misspelledWord}" to Dictionary`);
}

function suggestionMarkup(suggestion: string, index: number): Markup {
  return html`<button class="customContextMenuItem customContextMenuSuggestion menu-item" type="button" role="menuitem" tabindex="-1"
    data-context-menu-spelling-index="${index}"><span class="truncate">${suggestion}</span><span class="customContextMenuShortcut"></span></button>`;
}

const noSuggestions = html`<button class="customContextMenuItem menu-item" type="button" role="menuitem" tabindex="-1"
  aria-disabled="true" disabled><span>No Spelling Suggestions</span><span class="customContextMenuShortcut"></span></button>`;
