import { knownEnds } from '#containers/linked-bank/awaitedRequests';
import { refreshBankState } from '#containers/linked-bank/bankLists';
import { heldAtOpening } from '#containers/linked-brokerage/askAboutOpening';
import { formatMoney } from '#core/amounts';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { findInstitutionLogo } from '#core/ledger/bankLogos';
import { copyToClipboard } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { BankConnection } from '#domain/banks';
import type { SettingsPanel } from '../../settingsTab';
import { showSettingsWarning } from '../../settingsWarning';
import { CardList } from '../cardList';
import type { MappingsDialog } from '../mappings/mappingsDialog';
import { BankChoice } from './bankChoice';
import { BankSyncSettings } from './bankSyncSettings';
import { accountKey, attentionConnections, bankConnections, pendingConnections } from './bankTemplates';

type BankChange = 'LinkedBank:Revoked' | 'LinkedBank:BankStateUpdated';

const logoOf = ({ bank = '' }: BankConnection) => findInstitutionLogo(bank);

/** The user's banks: what is linked, what waits and what was lost, and one more to link. */
export class BankSection {
  private readonly cards = new CardList('bankConnectionList');
  private readonly choice: BankChoice;
  private readonly accounts: BankSyncSettings;
  private readonly service: LumetoService;

  constructor(
    private readonly panel: SettingsPanel,
    mappings: MappingsDialog,
  ) {
    const { service } = panel;
    this.service = service;
    this.choice = new BankChoice(service);
    this.accounts = new BankSyncSettings(
      service,
      mappings,
      () => this.appendBankConnections(),
      (accountId) => this.cards.forget(accountKey(accountId)),
    );
  }

  onInit(): void {
    this.accounts.attachListeners(document.getElementById('bankConnectionList')!);
    this.choice.onInit();
    UiEvents.onClick('.revokeBankConnection', async (_event, button) => {
      if (!(await this.mayEnd(chosenBank(button)))) return;
      await this.end(
        button,
        'LinkedBank:Revoked',
        'Bank Disconnection Failed',
        'The bank connection could not be removed. Try again.',
        (bank) => this.service.revokeConnect(bank),
      );
    });
    UiEvents.onClick('.cancelPendingConnection', (_event, button) =>
      this.end(
        button,
        'LinkedBank:BankStateUpdated',
        'Cancellation Failed',
        'The pending bank connection could not be cancelled. Try again.',
        (bank) => this.service.cancelRequisition(bank),
      ),
    );
    UiEvents.onClick('.copyPendingConnection', (_event, { dataset }) => copyToClipboard(dataset.link ?? '').catch(() => {}));
    UiEvents.onClick('.reconnectConnection', (_event, button) =>
      whileBusy(button, () => EventBus.emitAsync('LinkedBank:Reconnect', chosenBank(button))),
    );
    UiEvents.onClick('.recoverBankActivity', (_event, { dataset }) =>
      EventBus.emit('LinkedBank:OpenRecovery', { connectionId: dataset.connectionId }),
    );
    EventBus.batchSubscribe(['LinkedBank:Revoked', 'LinkedBank:BankStateUpdated'], () => this.refreshBankSyncAccounts());
    EventBus.subscribe('LinkedBank:NewBank', async () => {
      await this.refreshBankSyncAccounts();
      this.choice.focusAfterwards();
    });
    EventBus.subscribe('BankSync:Refresh', async (request) => {
      if (!(await this.refreshAccounts()) && request?.rejectOnError) throw new Error('The bank accounts could not be read.');
    });
    EventBus.subscribe('BankSync:ChooseCard', (accountId) => this.accounts.showCardChoice(accountId));
    EventBus.subscribe('ProductTour:Connections', () => this.render());
  }

  render(): void {
    this.appendBankConnections();
    this.choice.connectionLimit();
  }

  async refreshBankSyncAccounts(): Promise<void> {
    this.choice.connectionLimit();
    await Promise.all([this.refreshAccounts(), this.choice.appendBankInstitutions()]);
  }

  private async refreshAccounts(): Promise<boolean> {
    const isRead = await this.accounts.refreshStatus();
    this.appendBankConnections();
    return isRead;
  }

  private appendBankConnections(): void {
    const { CONNECTED, PENDING, ATTENTION } = UserState.BANKS;
    const accounts = this.accounts.cards();
    const connected = accounts.length > 0 ? accounts : CONNECTED.map((bank) => bankConnections(logoOf(bank), bank));
    this.cards.render([
      ...connected,
      ...PENDING.map((bank) => pendingConnections(logoOf(bank), bank)),
      ...ATTENTION.map((bank) => attentionConnections(logoOf(bank), bank)),
    ]);
    write('servicesConnectionSummary', describeConnections(CONNECTED.length + PENDING.length, ATTENTION.length));
  }

  /** The button stands at a single account, and ends the whole bank. */
  private mayEnd({ bank, name }: ReturnType<typeof chosenBank>): Promise<boolean> {
    const count = this.accounts.countReview(bank);
    const waiting = count === 1 ? ' One payment that waits' : ` ${count} payments that wait`;
    const lost = count > 0 ? `${waiting} for your review will be lost, unless you link the bank again soon.` : '';
    const saved = heldAtOpening(name);
    const savings = saved > 0 ? ` ${formatMoney(saved)} goes back from Rava Devi to your main account.` : '';
    return this.panel.ask({
      Eyebrow: 'Bank Connection',
      Title: `Disconnect ${name}?`,
      Text: `This disconnects all your accounts there.${lost} Your ledger stays as it is.${savings}`,
      Yes: 'Disconnect',
      No: 'Keep',
    });
  }

  /** Ends what a button stands for, and says so when it can't be ended. */
  private async end(
    button: HTMLElement,
    topic: BankChange,
    title: string,
    failure: string,
    send: (bank: ReturnType<typeof chosenBank>) => Promise<{ success?: boolean; message?: string }>,
  ): Promise<void> {
    await whileBusy(button, async () => {
      const bank = chosenBank(button);
      knownEnds.add(bank.connectionId);
      const reply = await send(bank).catch(() => null);
      if (reply?.success !== true) {
        knownEnds.delete(bank.connectionId);
        return showSettingsWarning(title, reply?.message || failure, 'error');
      }
      await refreshBankState(this.service, { bypassCache: true }).catch(() => null);
      await EventBus.emitAsync(topic);
      this.choice.focusAfterwards();
    });
  }
}

function chosenBank({ dataset: { bank = '', connectionId = '', name = '' } }: HTMLElement) {
  return { bank, connectionId, name };
}

function describeConnections(active: number, lost: number): string {
  const count = active + lost;
  if (count === 0) return 'Connect and manage up to five bank providers.';
  const noun = count === 1 ? 'bank connection' : 'bank connections';
  return `Manage ${count} ${noun} across ${lost > 0 ? 'active, pending, and reconnect-required' : 'active and pending'} providers.`;
}
