import { safeEventName } from '#domain/usage';

type Capture = (eventName: string, properties: Record<string, unknown>) => unknown;

const NOWHERE = 'unknown';
const RAPID_MOVES = 5;
const RAPID_MS = 2000;

/** One life of the page: how long it is in use, and in which of its areas; idle times don't count. */
export class UsageSession {
  readonly sessionId = crypto.randomUUID();
  currentContainer = NOWHERE;

  readonly #sessionStartedAt = Date.now();
  #sessionIdleMs = 0;
  #containerStartedAt = this.#sessionStartedAt;
  #containerIdleMs = 0;
  /** 0 while in use. */
  #idleStartedAt = 0;
  #navigationHistory: number[] = [];
  #hasEnded = false;

  constructor(private readonly capture: Capture) {}

  startIdle(): void {
    // A page that goes away is hidden as well.
    if (this.#idleStartedAt || this.#hasEnded) return;
    this.#idleStartedAt = Date.now();
    this.capture('session_idle_started', { source: 'system' });
  }

  endIdle(): void {
    if (!this.#idleStartedAt) return;
    const now = Date.now();
    const idleMs = now - this.#idleStartedAt;
    this.#sessionIdleMs += idleMs;
    this.#containerIdleMs += Math.min(idleMs, now - this.#containerStartedAt);
    this.#idleStartedAt = 0;
    this.capture('session_idle_ended', { duration_ms: idleMs, source: 'system' });
  }

  end(): void {
    this.endIdle();
    this.#finishContainer();
    this.#hasEnded = true;
    const activeMs = Math.max(0, Date.now() - this.#sessionStartedAt - this.#sessionIdleMs);
    this.capture('session_ended', { active_duration_ms: activeMs, idle_duration_ms: this.#sessionIdleMs, source: 'system' });
    this.capture('app_closed', { source: 'system' });
  }

  setContainer(name: unknown, properties: Record<string, unknown> = {}): void {
    const id = safeEventName(name) || NOWHERE;
    if (id === this.currentContainer) return;
    this.#finishContainer();
    const now = Date.now();
    this.currentContainer = id;
    this.#containerStartedAt = now;
    this.#containerIdleMs = 0;
    this.#navigationHistory = [...this.#navigationHistory, now].filter((time) => now - time <= RAPID_MS);
    this.capture('container_viewed', { ...properties, container_id: id, source: properties.source || 'system' });
    if (this.#navigationHistory.length < RAPID_MOVES) return;
    this.capture('rapid_navigation_detected', { container_id: id, source: 'system' });
    this.#navigationHistory = [];
  }

  #finishContainer(): void {
    const dwellMs = Date.now() - this.#containerStartedAt - this.#containerIdleMs;
    if (dwellMs <= 0 || this.currentContainer === NOWHERE) return;
    const properties = { container_id: this.currentContainer, source: 'system' };
    this.capture('container_hidden', properties);
    this.capture('container_dwell_time', { ...properties, dwell_ms: dwellMs });
  }
}
