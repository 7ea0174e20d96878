import { isSame } from '#domain/merge';
import type { ResourceName, ResourceVersions } from '#domain/resources';
import { InterfaceVisibility } from '../appearance/interfaceVisibility';
import { EventBus } from '../eventBus';
import { refreshFigures } from '../ledger/figures';
import { framePainted } from '../motion/drawingTurns';
import type { LumetoService } from '../service/lumetoService';
import { loadResource, resources } from '../state/resources';
import { noteApplied } from '../state/storeVersions';
import { UserState } from '../state/userState';

interface Occasion {
  source: string;
  /** Known before the fetch, so that its replies are at least as new. */
  versions: ResourceVersions;
}

/** Fetches what has changed into the stores, then tells the containers. Rejects when any part of it failed. */
export async function refreshResources(
  service: LumetoService,
  changed: ReadonlySet<ResourceName>,
  { source, versions }: Occasion,
): Promise<void> {
  const hasAny = (group: 'isInFigures' | 'isInLists') => [...changed].some((name) => resources[name]?.[group]);
  const refresh = async (name: ResourceName) => {
    const { tell } = resources[name] ?? {};
    if (!tell) return loadResource(service, name, versions);
    await tell();
    noteApplied([name], versions);
  };
  const shownSettings = { ...UserState.CONFIG };
  await Promise.all([hasAny('isInFigures') && refreshFigures(), ...[...changed].map(refresh)]);

  // News of the settings come after every own change of them too.
  const areSettingsNew = !isSame({ ...shownSettings, deskAppearance: null }, { ...UserState.CONFIG, deskAppearance: null });
  if (areSettingsNew) InterfaceVisibility.applyInterfaceVisibility();
  if (areSettingsNew || hasAny('isInLists')) {
    // Reading a long ledger took up a frame of its own.
    await framePainted();
    EventBus.emit('Financial:SpendingList', { rowsWait: source === 'bank_sync_action', source: 'realtime' });
  }
  if (changed.has('transactions')) EventBus.emit('Transaction:RefreshCreditBalances');
}
