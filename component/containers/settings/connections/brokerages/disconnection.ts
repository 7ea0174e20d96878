import { Modal } from '#containers/shared-ui/modal';
import { whileBusy } from '#core/elements/whileBusy';
import { write } from '#core/elements/write';
import type { SnapTradeService } from '#core/service/snapTradeService';
import type { BrokerageConnection } from '#domain/brokerages';

const confirmButton = 'settingsSnapTradeDisconnectConfirm';

/** Asks before a brokerage is disconnected, and stays until that is done. */
export class Disconnection {
  private connection: BrokerageConnection | null = null;
  private disconnecting = false;
  private readonly modal = new Modal({
    id: 'settingsSnapTradeDisconnectPopup',
    closeButtonId: 'settingsSnapTradeDisconnectCancel',
    fadeMs: 120,
    onDismiss: () => this.close(),
  });

  constructor(
    private readonly service: SnapTradeService,
    private readonly onDone: (id: string) => void,
  ) {}

  onInit(): void {
    document.getElementById(confirmButton)?.addEventListener('click', () => void whileBusy(confirmButton, () => this.disconnect()));
  }

  get isBusy(): boolean {
    return this.disconnecting;
  }

  ask(connection: BrokerageConnection): void {
    if (this.connection) return;
    this.connection = connection;
    write('settingsSnapTradeDisconnectTitle', `Disconnect ${connection.brokerageName || 'this brokerage'}?`);
    write('settingsSnapTradeDisconnectStatus', '');
    this.modal.open();
  }

  close(): void {
    if (this.disconnecting) return;
    this.connection = null;
    this.modal.close();
  }

  private async disconnect(): Promise<void> {
    if (!this.connection) return;
    const { id } = this.connection;
    this.disconnecting = true;
    write('settingsSnapTradeDisconnectStatus', '');
    const reply = await this.service.disconnect(id).catch(() => null);
    this.disconnecting = false;
    if (reply?.success === true) {
      this.close();
      return this.onDone(id);
    }
    const failure = 'The brokerage connection could not be disconnected. Please try again.';
    write('settingsSnapTradeDisconnectStatus', reply?.message?.trim() || failure);
  }
}
