import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';

/** The markup of the entry form. */
export class ManualEntry extends Container {
  static override readonly containerId = 'ManualEntry';

  override afterInit(): void {
    UiElement.onEvent('manualEntryTitle', 'change', 'entryMode', () =>
      EventBus.emit('InputLedger:OpenManual', { mode: UiElement.getValue('manualEntryTitle') ?? '' }),
    );
    EventBus.emit('InputLedger:ManualEntryReady');
  }
}
