import type { LumetoService } from '#core/service/lumetoService';
import type { ImportSession } from './session/importSession';

/** What the import offers to everything on its pages. */
export interface ImportWorkspace {
  /** Another one for each file: compare it after every wait. */
  readonly session: ImportSession;
  readonly service: LumetoService;
  /** Draws the current step anew. */
  render(): void;
  /** After a change that leaves all boxes where they are: lines, buttons and preview follow. */
  refresh(): void;
  /** Makes a change that can be undone, and draws the step anew. False when it changed nothing. */
  change(texts: { undone: string; redone: string }, run: () => void): boolean;
  /** Tells the person by a notification. */
  say(message: string, isError?: boolean): void;
}

/** The page of one step. */
export interface ImportPage {
  render(): void;
}
