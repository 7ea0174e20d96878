import { EventBus } from '#core/eventBus';

/** Whoever can't see a dialog yet hasn't read it, and shouldn't answer it with a stray key. */
export function workspaceUncovered(): Promise<void> {
  return new Promise((resolve) => {
    if (EventBus.get('Loader:Active') !== true) return resolve();
    const unsubscribe = EventBus.subscribe('Loader:Active', (isActive) => {
      if (isActive) return;
      unsubscribe();
      resolve();
    });
  });
}
