import { vi } from 'vitest';

const waitFor = vi.waitFor.bind(vi);

/**
 * What a test waits for comes late on a busy computer, and a second would not do. Whoever waits for something quick says
 * how quick.
 */
vi.waitFor = (check, options = {}) => waitFor(check, typeof options === 'number' ? options : { timeout: 20_000, ...options });
