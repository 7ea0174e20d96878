import { inject, vi } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    /** How long tests wait for what is to come; a computer that is busy otherwise gets longer. */
    patienceMs: number;
  }
}

const waitFor = vi.waitFor.bind(vi);
const timeout = inject('patienceMs');

/** Whoever waits for something that must be quick says how quick. */
vi.waitFor = (check, options = {}) => waitFor(check, typeof options === 'number' ? options : { timeout, ...options });
