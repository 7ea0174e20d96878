import type { FileDialog } from '../fileDialog/fileDialog.ts';
import type { Page } from './pages/page.ts';

/** Runs beside the page's own scripts, out of their reach. The browser forgets an input that nobody holds. */
const CHOOSE = `(extension) => new Promise((resolve) => {
  const input = (globalThis.fileInput = document.createElement('input'));
  input.type = 'file';
  input.accept = extension;
  input.onchange = () => resolve(input.files[0]);
  input.oncancel = () => resolve(null);
  input.showPicker();
})`;

interface Outcome {
  result: { objectId?: string };
  exceptionDetails?: { exception?: { description?: string } };
}

/** The browser's own dialog: always there, but with its own words, and in the folder that it remembers itself. */
export const pageFileDialog =
  (page: Page): FileDialog =>
  async ({ kind }) => {
    const world = { frameId: page.mainFrame.id };
    const { executionContextId } = await page.ask<{ executionContextId: number }>('Page.createIsolatedWorld', world);
    const { result, exceptionDetails } = await page.ask<Outcome>('Runtime.callFunctionOn', {
      executionContextId,
      functionDeclaration: CHOOSE,
      arguments: [{ value: `.${kind.extension}` }],
      userGesture: true,
      awaitPromise: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'The browser shows no file dialog');
    if (!result.objectId) return null;
    const { path } = await page.ask<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId });
    return path;
  };
