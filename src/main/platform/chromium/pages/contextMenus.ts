import type { FromPage } from '../../wire.ts';
import type { BrowserSpellChecker } from '../spellChecker.ts';
import type { Page } from './page.ts';

export function tellContextMenus(page: Page, spellChecker: BrowserSpellChecker): void {
  let newest: FromPage | null = null;
  page.on('message', async ({ message }) => {
    if (message.kind !== 'context-menu') return;
    newest = message;
    const { x, y, isEditable, word } = message;
    const spelling = await spellChecker.check(word);
    // The first word has to wait for the dictionary; whoever has asked elsewhere since wants that menu.
    if (message === newest) page.emit('context-menu', { x, y, isEditable, ...spelling });
  });
}
