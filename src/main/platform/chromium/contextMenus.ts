import type { Page } from './page.ts';
import type { BrowserSpellChecker } from './spellChecker.ts';

export function tellContextMenus(page: Page, spellChecker: BrowserSpellChecker): void {
  page.on('message', async ({ message }) => {
    if (message.kind !== 'context-menu') return;
    const { x, y, isEditable, word } = message;
    page.emit('context-menu', { x, y, isEditable, ...(await spellChecker.check(word)) });
  });
}
