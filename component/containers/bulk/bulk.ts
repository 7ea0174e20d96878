import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import type { BulkEditSeed } from './bulkTopics';

/** Opens the dialogs for many rows at once, never two of them: one that is open may refuse to make room. */
export class Bulk extends Container {
  static override readonly containerId = 'Bulk';

  readonly #subscriptions: Remover[] = [
    EventBus.subscribe('Bulk:OpenEdit', (seed) => this.openEdit(seed ?? undefined)),
    EventBus.subscribe('Bulk:OpenImport', () => this.openImport()),
    EventBus.subscribe('Bulk:Close', () => this.closeBulk()),
    EventBus.subscribe('Shortcut:ToggleBulk', () => this.toggleEdit()),
  ];

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
  }

  async openEdit(seed?: BulkEditSeed): Promise<void> {
    if (await isClosed('BulkImport:Close')) await EventBus.emitAsync('BulkEdit:Open', seed);
  }

  async openImport(): Promise<void> {
    if (await isClosed('BulkEdit:Close')) await EventBus.emitAsync('BulkImport:Open');
  }

  async toggleEdit(): Promise<void> {
    if (await isClosed('BulkImport:Close')) await EventBus.emitAsync('BulkEdit:Toggle');
  }

  closeBulk(): void {
    EventBus.emit('BulkEdit:Close');
    EventBus.emit('BulkImport:Close');
  }
}

/** A dialog that isn't open has nothing to say. */
async function isClosed(request: 'BulkEdit:Close' | 'BulkImport:Close'): Promise<boolean> {
  return !(await EventBus.emitAsync(request)).includes(false);
}
