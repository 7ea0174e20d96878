/** Two frames at 60 Hz: what listeners need to begin their own entry before the cover fades. */
export const graphRevealLeadMs = 2000 / 60;

/**
 * Payload of `Loader:RevealStart`, in milliseconds. Names ending in Performance
 * are on the page's monotonic clock, the other moments on the clock of the day.
 */
export interface LoaderRevealTiming {
  /** From now until the fade starts. */
  delay: number;
  duration: number;
  fadeStartsAt: number;
  fadeStartsAtPerformance: number;
  endsAt: number;
  revealLeadMs: number;
  /** When listeners begin their own entry. */
  startsAt: number;
  startedAt: number;
  startsAtPerformance: number;
  /** The product tour has put the user's workspace back: not a first reveal. */
  restoredWorkspace?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'Loader:RevealStart': Partial<LoaderRevealTiming> & Pick<LoaderRevealTiming, 'startsAt' | 'startsAtPerformance'>;
    /** True while the loading screen covers the workspace. */
    'Loader:Active': boolean;
  }
}

export function revealTiming(delay: number, duration: number): LoaderRevealTiming {
  const now = Date.now();
  const untilStart = Math.max(0, delay - graphRevealLeadMs);
  return {
    delay,
    duration,
    fadeStartsAt: now + delay,
    fadeStartsAtPerformance: performance.now() + delay,
    endsAt: now + delay + duration,
    revealLeadMs: graphRevealLeadMs,
    startsAt: now + untilStart,
    startedAt: now + untilStart,
    startsAtPerformance: performance.now() + untilStart,
  };
}
