import { EventBus } from '#core/eventBus';
import '#core/realtime/realtimeCoordinator';

/** The server gets as long for it as for any answer. */
const patienceMs = 15_000;

/** Resolves once the page has read the ledger again, and lists it; false when that doesn't come about. */
export function ledgerRead(): Promise<boolean> {
  return new Promise((resolve) => {
    const finish = (isRead: boolean) => {
      unsubscribe();
      window.clearTimeout(timer);
      resolve(isRead);
    };
    const unsubscribe = EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
      if (resources.includes('transactions')) finish(true);
    });
    const timer = window.setTimeout(() => finish(false), patienceMs);
  });
}
