import type { LumetoBridge } from './surface.ts';

declare global {
  /** Absent when the page runs outside the host. */
  interface Window extends Partial<LumetoBridge> {}
}
