import { loadContainer, type ContainerEntry } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';

interface OnDemandEntry {
  /** Whoever emits it wants the container. */
  topic: string;
  load(): Promise<ContainerEntry>;
}

/** Public containers that neither the first screen nor the workspace waits for. */
const entries: OnDemandEntry[] = [
  { topic: 'About:Open', load: async () => ({ container: (await import('#containers/about/about')).About }) },
  { topic: 'Changelog:Open', load: async () => ({ container: (await import('#containers/changelog/changelog')).Changelog }) },
];

/** Loads each container when it is first wanted, and then hands over what was emitted until then. */
export function offerOnDemand(): void {
  bindBridge('appMenu', 'onToolbarAction')?.((action) => {
    if (action === 'about') EventBus.emit('About:Open');
  });
  for (const { topic, load } of entries) {
    let requests: unknown[] = [];
    const unsubscribe = EventBus.subscribe<string>(topic, async (request) => {
      requests.push(request);
      if (requests.length > 1) return;
      try {
        await loadContainer(await load());
        unsubscribe();
      } catch (failure) {
        console.error(`Nothing answers ${topic}:`, failure);
        requests = [];
      }
      for (const waiting of requests) EventBus.emit<string>(topic, waiting);
    });
  }
}
