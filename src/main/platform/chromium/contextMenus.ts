import type { Page } from './page.ts';

export function tellContextMenus(page: Page): void {
  page.on('message', ({ message }) => {
    if (message.kind !== 'context-menu') return;
    const { x, y, isEditable } = message;
    page.emit('context-menu', { x, y, isEditable, misspelledWord: '', suggestions: [] });
  });
}
