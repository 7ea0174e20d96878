import type { DialogOwner } from '../nativeWindow.ts';
import type { FileChoice } from '../types.ts';

export interface FileDialogRequest extends FileChoice {
  owner?: DialogOwner;
  /** Closes the dialog. */
  signal: AbortSignal;
}

/** Resolves to null when the user closed it without a file, and rejects where there is no such dialog. */
export type FileDialog = (request: FileDialogRequest) => Promise<string | null>;
