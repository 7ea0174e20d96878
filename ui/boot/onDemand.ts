import { loadContainer, type ContainerEntry } from '#core/containers/containerHost';
import { EventBus, type Topics } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { isUnderTour } from '#core/service/tourGate';

type Name = 'About' | 'Changelog';

/** Public containers that neither the first screen nor the workspace waits for, each by the first part of its topics. */
const containers: Record<Name, () => Promise<ContainerEntry>> = {
  About: async () => ({ container: (await import('#containers/about/about')).About }),
  Changelog: async () => ({ container: (await import('#containers/changelog/changelog')).Changelog }),
};

/** Loads the container when it is first wanted, and then hands over what it has missed. */
function offer(name: Name, load: () => Promise<ContainerEntry>): void {
  let missed: Topics[`${Name}:Open`][] = [];
  let isLoading = false;
  const removers = [
    EventBus.subscribe(`${name}:Close`, () => (missed = [])),
    EventBus.subscribe(`${name}:Open`, async (request) => {
      missed.push(request);
      if (isLoading) return;
      isLoading = true;
      try {
        await loadContainer(await load());
        for (const unsubscribe of removers) unsubscribe();
        for (const each of missed) EventBus.emit(`${name}:Open`, each);
      } catch (failure) {
        console.error(`${name} can't be opened:`, failure);
      }
      missed = [];
      isLoading = false;
    }),
  ];
}

export function offerOnDemand(): void {
  for (const [name, load] of Object.entries(containers)) offer(name as Name, load);
  bindBridge(
    'appMenu',
    'onToolbarAction',
  )?.((action) => {
    if (action === 'about' && !isUnderTour()) EventBus.emit('About:Open');
  });
}
