import { InterfaceVisibility } from '#core/appearance/interfaceVisibility';
import { containerSlug, loadContainer, type ContainerEntry } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import '#core/realtime/realtimeCoordinator';
import { UserState } from '#core/state/userState';

declare module '#core/eventBus' {
  interface Topics {
    /** The stores have other switches. Ends when what is on now stands in the page. */
    'Interface:Changed': void;
  }
}

const isOn = ({ interfaceSwitch }: ContainerEntry) => !interfaceSwitch || Boolean(UserState.INTERFACE[interfaceSwitch]);

/** The entries without the areas that the user has switched off: those cost nothing. */
export function switchedOn(entries: readonly ContainerEntry[]): ContainerEntry[] {
  return entries.filter(isOn).map((entry) => (entry.children ? { ...entry, children: switchedOn(entry.children) } : entry));
}

/** An area that is switched on from another device, or for the tour, joins the others where its place has been kept. */
export function followSwitches(entries: readonly ContainerEntry[]): void {
  EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => resources.includes('config') && EventBus.emit('Interface:Changed'));
  EventBus.subscribe('Interface:Changed', async () => {
    for (const { container, children = [] } of entries) {
      const folder = `component/containers/${containerSlug(container.containerId ?? '')}`;
      for (const child of children.filter((each) => each.interfaceSwitch && isOn(each))) await loadContainer(child, folder);
    }
    InterfaceVisibility.applyInterfaceVisibility();
  });
}
