import type { OpenFileOptions } from '../types.ts';
import type { Page } from './page.ts';

/** Runs where the page's own scripts can't look. */
const PICK = `(accept) => new Promise((resolve) => {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept });
  input.addEventListener('change', () => resolve(input.files[0]));
  input.addEventListener('cancel', () => resolve(null));
  input.click();
})`;

/**
 * The browser's own dialog is the system's, and the browser alone knows the path of a picked
 * file. It chooses the dialog's title and first folder itself: the one used last.
 */
export async function pickFile(page: Page, { filters }: OpenFileOptions): Promise<string | null> {
  const accept = filters.flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join(',');
  const { executionContextId } = await page.ask<{ executionContextId: number }>('Page.createIsolatedWorld', { frameId: page.mainFrame.id });
  const { result } = await page.ask<{ result: { objectId?: string } }>('Runtime.callFunctionOn', {
    functionDeclaration: PICK,
    arguments: [{ value: accept }],
    executionContextId,
    userGesture: true,
    awaitPromise: true,
  });
  if (!result.objectId) return null;
  const { path } = await page.ask<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId });
  return path || null;
}
