import { Container } from '#core/containers/container';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { BankRecovery } from './bankRecovery';
import { refreshBankState } from './bankLists';
import { AwaitedRequests } from './awaitedRequests';
import { appendError, ConnectionRequest, type ChosenBank } from './connectionRequest';

declare module '#core/eventBus' {
  interface Topics {
    /** A bank was linked, or a request for one has ended. */
    'LinkedBank:NewBank': void;
    'LinkedBank:Revoked': void;
    'LinkedBank:BankStateUpdated': void;
    /** Links a bank, or renews the lost connection whose id comes with it. */
    'LinkedBank:Reconnect': ChosenBank;
  }
}

/** Links banks, and looks after their access. Its controls stand on the settings page, its dialogs over everything. */
export class LinkedBank extends Container {
  static override readonly containerId = 'LinkedBank';

  private readonly lumetoService = new LumetoService();
  private readonly recovery = new BankRecovery(this.lumetoService, async () => {
    await this.refreshBankState({ bypassCache: true });
    EventBus.emit('LinkedBank:BankStateUpdated');
  });
  private readonly request = new ConnectionRequest(
    this.lumetoService,
    (options) => this.refreshBankState(options),
    () => {
      EventBus.emit('LinkedBank:NewBank');
      this.recovery.showBankRenewalPrompt();
    },
  );
  private readonly awaited = new AwaitedRequests((connectionId) => this.request.isWatching(connectionId), appendError);
  private readonly subscriptions: Remover[];

  constructor(host: HTMLElement) {
    super(host);
    this.subscriptions = [
      EventBus.subscribe('Realtime:BanksChanged', () => this.refreshBanksFromRealtime()),
      EventBus.subscribe('LinkedBank:CheckRenewal', () => this.recovery.showBankRenewalPrompt()),
      EventBus.subscribe('LinkedBank:RenewAccess', (source) => showLostBank(source?.connectionId)),
      EventBus.subscribe('LinkedBank:OpenRecovery', async ({ connectionId }) => {
        await EventBus.emitAsync('LinkedBank:OpenSettingsConnection');
        this.recovery.showBankRecoveryPrompt(connectionId);
      }),
      EventBus.subscribe('LinkedBank:Reconnect', (bank) => this.request.start(bank)),
    ];
  }

  override onInit(): void {
    UiEvents.onClick('#abortConnection', () => this.request.cancelConnection());
    UiEvents.onClick('#clickToCopyUrl', () => this.request.copyLink());
    UiEvents.onClick('#reopenBankPage', () => this.request.openBankPage());
    UiEvents.onClick('[data-bank-recovery-choice]', (_event, { dataset }) =>
      keepFocus(() => this.recovery.saveBankRecoveryChoice(dataset.bankRecoveryChoice!)),
    );
    void this.refreshBankState().then(() => this.awaited.follow());
  }

  override onDestroy(): void {
    this.request.stop();
    for (const unsubscribe of this.subscriptions) unsubscribe();
  }

  /** Null when the server can't be reached; the lists that are known stay. */
  private refreshBankState(options?: { bypassCache?: boolean }) {
    return refreshBankState(this.lumetoService, options).catch(() => null);
  }

  private async refreshBanksFromRealtime(): Promise<void> {
    const reply = await this.refreshBankState({ bypassCache: true });
    if (reply?.success !== true) return;
    this.awaited.follow();
    this.recovery.showBankRenewalPrompt();
    EventBus.emit('LinkedBank:BankStateUpdated');
  }
}

/** Opens the settings where access is renewed. */
async function showLostBank(connectionId = ''): Promise<void> {
  await EventBus.emitAsync('LinkedBank:OpenSettingsConnection');
  const button = document.querySelector<HTMLElement>(`.reconnectConnection[data-connection-id="${CSS.escape(connectionId)}"]`);
  button?.focus({ focusVisible: true } as FocusOptions);
}
