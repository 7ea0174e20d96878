import { setTimeout as pause } from 'node:timers/promises';
import { inject } from 'vitest';

/** Longer than any journey. */
const enoughMs = 4 * inject('patienceMs');

// The application would go on into another day, month or year, and show other rows than the journey began with.
const leftMs = new Date().setHours(24, 0, 0, 0) - Date.now();
if (leftMs < enoughMs) await pause(leftMs);
