import { EventBus } from '../eventBus';

/** Settles once the loading screen has gone. The product tour works beneath it, and is not kept waiting. */
export function workspaceShown(): Promise<void> {
  const isShown = () => EventBus.get('Loader:Active') !== true || EventBus.get('ProductTour:Active') === true;
  return new Promise((resolve) => {
    if (isShown()) return resolve();
    const unsubscribe = EventBus.batchSubscribe('Loader:Active ProductTour:Active', () => {
      if (!isShown()) return;
      unsubscribe();
      resolve();
    });
  });
}
