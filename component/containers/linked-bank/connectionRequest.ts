import { Modal } from '#containers/shared-ui/modal';
import { whileBusy } from '#core/elements/whileBusy';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { openExternalLink } from '#core/hostBridge';
import { copyToClipboard, titleCase } from '#core/markup';
import { ApiClient } from '#core/service/apiClient';
import { ConnectionWatch } from '#core/service/connectionWatch';
import type { LumetoService } from '#core/service/lumetoService';
import type { BanksPayload, ConnectionUpdate } from '#domain/banks';
import { knownEnds } from './awaitedRequests';
import { isBankLimitReached } from './bankLists';
import { showInstitutionLogo } from './institutionChoice';
import { describeOutcome, readBankRequest, type BankRequest, type ConnectionError } from './requestOutcome';

/** A bank to link. With the id of a lost connection it takes that one's place. */
export interface ChosenBank {
  bank: string;
  name: string;
  connectionId?: string;
}

const cancellationFailed = 'Cancellation failed — try again';

/** Asks for a bank's consent, and shows how it stands until the user has answered on the bank's page. */
export class ConnectionRequest {
  private isStarting = false;
  /** The latest link; it can be copied for as long as the page is there. */
  private copyUrlLink = '';
  private link = '';
  private shown = { bank: '', name: '', connectionId: '' };
  private readonly modal = new Modal({
    id: 'bankConnectionPopup',
    firstFocusId: 'bankConnectionDialog',
    fadeMs: 100,
    onDismiss: () => this.dismiss(),
  });
  private readonly watch = new ConnectionWatch(
    () => this.refreshBankState({ bypassCache: true }),
    (update) => this.applyConnectionUpdate(update),
  );

  constructor(
    private readonly service: LumetoService,
    private readonly refreshBankState: (options: { bypassCache?: boolean }) => Promise<BanksPayload | null>,
    /** The lists have been read anew. */
    private readonly onEnd: () => void,
  ) {}

  async start(chosen: ChosenBank): Promise<void> {
    if (this.isStarting) return;
    if (isBankLimitReached())
      return appendError({
        title: 'Connection Limit Reached',
        message: 'Five banks are linked or wait for approval. Disconnect one before you connect another.',
        action: { event: 'LinkedBank:OpenSettingsConnection', label: 'Manage banks' },
      });
    this.isStarting = true;
    const reply = await this.service.bankConnect(chosen).catch(() => null);
    this.isStarting = false;
    const request = readBankRequest(reply);
    if ('title' in request) return appendError(request);
    this.link = request.link;
    this.copyUrlLink = reply?.copyLink || request.link;
    this.handlePopup(chosen, request);
    this.watch.startConnectionWatch(request.connectionId);
    await this.openBankPage();
  }

  async cancelConnection(): Promise<void> {
    await whileBusy('abortConnection', async () => {
      const { bank, name, connectionId } = this.shown;
      knownEnds.add(connectionId);
      this.watch.stopConnectionWatch();
      const reply = await this.service.cancelRequisition({ bank, connectionId, name }).catch(() => null);
      if (reply?.success === true) return this.finalizeConnectionUpdate({ bypassCache: false });
      knownEnds.delete(connectionId);
      write('connectionStatus', reply?.message || cancellationFailed);
      this.watch.startConnectionWatch(connectionId);
    });
  }

  async copyLink(): Promise<void> {
    await copyToClipboard(this.copyUrlLink).catch(() => {});
  }

  async openBankPage(): Promise<void> {
    try {
      await openExternalLink(this.link);
    } catch {
      write('connectionStatus', 'Pending: copy the secure link to continue');
    }
  }

  isWatching(connectionId: string): boolean {
    return this.watch.activeConnectionId === connectionId;
  }

  stop(): void {
    this.watch.stopConnectionWatch();
  }

  /** The request goes on. "Reconnect" was drawn anew meanwhile, and has lost the focus. */
  private dismiss(): void {
    this.modal.close();
    if (document.activeElement === document.body) document.getElementById('bankInstitution')?.focus({ preventScroll: true });
  }

  private handlePopup({ bank, name }: ChosenBank, { connectionId, status }: BankRequest): void {
    this.shown = { bank, name, connectionId };
    write('connectionHeader', name);
    write('connectionStatus', titleCase(status));
    showInstitutionLogo(bank);
    // That its access has expired is being mended.
    EventBus.emit('Notification:DismissToast');
    this.modal.open();
  }

  private async applyConnectionUpdate({ status, institutionName, resourceVersions }: ConnectionUpdate): Promise<void> {
    const { name, connectionId } = this.shown;
    write('connectionStatus', titleCase(status));
    ApiClient.adoptResourceVersions(resourceVersions);
    if (status !== 'connected') {
      if (!knownEnds.has(connectionId)) appendError(describeOutcome(status, institutionName || name));
      knownEnds.add(connectionId);
    }
    await this.finalizeConnectionUpdate({ bypassCache: true });
  }

  private async finalizeConnectionUpdate(refresh: { bypassCache: boolean }): Promise<void> {
    this.modal.close();
    await this.refreshBankState(refresh);
    this.onEnd();
  }
}

export function appendError({ title, message, action }: ConnectionError): void {
  EventBus.emit('Notification:Show', { tone: 'warning', eyebrow: 'Bank connections', title, message, ...(action ? { action } : {}) });
}
