import { chosenInstitution, describeChoice, fillInstitutions, offeredInstitutions } from '#containers/linked-bank/institutionChoice';
import { findInstitutionLogo } from '#core/ledger/bankLogos';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { openExternalLink } from '#core/hostBridge';
import { copyToClipboard, titleCase } from '#core/markup';
import { ApiClient } from '#core/service/apiClient';
import { ConnectionWatch } from '#core/service/connectionWatch';
import type { LumetoService } from '#core/service/lumetoService';
import { applyBanksPayload, normaliseConnectionId, resolveConnectionStatus } from '#core/state/bankConnections';
import { UserState } from '#core/state/userState';
import type { BanksPayload, ConnectionUpdate } from '#domain/banks';
import { onboardingTemplates, type ConnectionState } from '../onboardingTemplates';
import { closePopup, isPopupOpen, openPopup } from '../popups';
import { setupDraft, type AwaitedConsent, type SetupDraft } from '../setupDraft';
import { describeLimit } from './connectionLimit';
import { readRequisition } from './requisition';

export interface BankCardMapping {
  accountId: string;
  card: string;
}

/** The card that is being linked, and to which bank once that is known. */
interface ActiveBankCard {
  cardId: number;
  cardName: string;
  institutionId: string;
  institutionName: string;
}

const picker = 'OB_bankPickerPopup';
const select = 'OB_bankInstitution';
const connection = 'bankConnectionPopup';
const cancellationFailed = 'Cancellation failed — try again';

const connectButtons = () => [...document.querySelectorAll<HTMLButtonElement>('.OB_connectBankAccount')];
const connectButton = (cardId: number | undefined) => connectButtons().find(({ dataset }) => dataset.ob_connect_card_id === String(cardId));
const connectButtonOf = (cardName: string) => connectButtons().find(({ dataset }) => dataset.ob_card_name === cardName);

/** Links the cards of the wizard to their banks. */
export class BankConnectionHelper {
  private activeBankCard: ActiveBankCard | null = null;
  /** Card names by institution id, in the order in which the banks were linked. */
  private readonly bankCardMappings = new Map<string, string>();
  private connectionLimitReached = false;
  private isStarting = false;
  private copyUrlLink = '';
  private readonly watch = new ConnectionWatch(
    () => this.refreshBankState({ bypassCache: true }),
    (update) => this.settleConnection(update),
  );

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly warn: (title: string, message: string) => void,
  ) {}

  /** Takes up the links of a set-up that was left midway, as far as the server still has them. */
  async resume({ links = {}, consent }: Partial<SetupDraft>): Promise<void> {
    for (const [institutionId, cardName] of Object.entries(links)) this.bankCardMappings.set(institutionId, cardName);
    const reply = await this.refreshBankState();
    for (const [institutionId, cardName] of this.bankCardMappings) {
      const linked = UserState.BANKS.CONNECTED.find(({ bank }) => bank === institutionId);
      const button = connectButtonOf(cardName);
      if (button) this.showConnectionState(button, 'connected', linked?.name);
      else this.bankCardMappings.delete(institutionId);
    }
    const button = consent && connectButtonOf(consent.cardName);
    if (!button) return;
    this.activeBankCard = { ...consent, cardId: Number(button.dataset.ob_connect_card_id) };
    const outcome = resolveConnectionStatus(consent.connectionId, reply);
    if (outcome) await this.settleConnection(outcome);
    else this.awaitConsent(consent);
  }

  /** Null when the server can't be reached; what is known then stays. */
  async refreshBankState({ bypassCache = false } = {}): Promise<BanksPayload | null> {
    const reply = (await this.lumetoService.getBanks({ bypassCache }).catch(() => null)) as BanksPayload | null;
    if (reply?.success === true) {
      applyBanksPayload(reply);
      this.dropLostLinks();
      this.syncConnectionLimit();
    }
    return reply;
  }

  /** A bank that has ended its link is connected to no card any more. */
  private dropLostLinks(): void {
    for (const [institutionId, cardName] of this.bankCardMappings) {
      if (UserState.BANKS.CONNECTED.some(({ bank }) => bank === institutionId)) continue;
      this.bankCardMappings.delete(institutionId);
      const button = connectButtonOf(cardName);
      if (button) this.showConnectionState(button, 'idle');
    }
  }

  syncConnectionLimit(): void {
    const { CONNECTED, PENDING } = UserState.BANKS;
    // One that was just linked counts also when the lists could not be read again.
    const unlisted = [...this.bankCardMappings.keys()].filter((id) => !CONNECTED.some(({ bank }) => bank === id));
    const { activeConnectionId } = this.watch;
    const isListed = [...CONNECTED, ...PENDING].some(({ connectionId }) => normaliseConnectionId(connectionId) === activeConnectionId);
    // A connection holds its place from the moment it was asked for.
    const limit = describeLimit(CONNECTED.length + unlisted.length, PENDING.length + (activeConnectionId && !isListed ? 1 : 0));
    this.connectionLimitReached = limit.isReached;
    write('OB_bankConnectionLimitSummary', limit.summary);
    write('OB_bankConnectionLimitBadge', limit.badge);
    UiElement.getId('OB_bankConnectionLimitBadge').dataset('state', limit.isReached ? 'limit' : 'available');
    for (const button of connectButtons()) {
      const state = button.dataset.connectionState ?? 'idle';
      if (state === 'idle') this.showConnectionState(button, state);
    }
    this.syncBankPickerConnectState();
  }

  syncBankPickerConnectState(): void {
    const button = document.getElementById('OB_openBankingConnect') as HTMLButtonElement | null;
    if (button) button.disabled = this.connectionLimitReached || this.isStarting || !chosenInstitution(select);
  }

  async openBankPicker(button: HTMLElement): Promise<void> {
    await this.refreshBankState({ bypassCache: UserState.BANKS.PENDING.length > 0 });
    if (this.connectionLimitReached) {
      const message = 'You already have the maximum number of active or pending bank connections. You can manage them later in Settings.';
      return this.warn('Connection Limit Reached', message);
    }
    const cardId = Number(button.dataset.ob_connect_card_id);
    const cardName = button.dataset.ob_card_name ?? '';
    if (!Number.isSafeInteger(cardId) || !cardName || !button.isConnected) return;
    const card = { cardId, cardName, institutionId: '', institutionName: '' };
    this.activeBankCard = card;
    write('OB_bankPickerCard', cardName);
    write('OB_bankPickerStatus', 'Loading available banks…');
    openPopup(picker);
    UiElement.getId('OB_closeBankPicker').focus();

    const isOffered = await this.populateBankInstitutions();
    if (this.activeBankCard !== card) return;
    write('OB_bankPickerStatus', isOffered ? '' : 'Bank selection is temporarily unavailable.');
    if (isOffered) UiElement.getId('OB_bankInstitution').focus();
  }

  closeBankPicker(): void {
    if (!isPopupOpen(picker)) return;
    const button = connectButton(this.activeBankCard?.cardId);
    this.activeBankCard = null;
    closePopup(picker);
    button?.focus();
  }

  async getConnectLink(): Promise<void> {
    const card = this.activeBankCard;
    if (!card || this.connectionLimitReached || this.isStarting) return;
    const institution = chosenInstitution(select);
    if (!institution) return void UiElement.getId('OB_bankInstitution').invalidInput();

    write('OB_bankPickerStatus', 'Preparing the secure bank handoff…');
    this.isStarting = true;
    this.syncBankPickerConnectState();
    const request = { bank: institution.value, name: institution.label, region: UserState.REGION };
    const reply = await this.lumetoService.bankConnect(request).catch(() => null);
    this.isStarting = false;
    this.syncBankPickerConnectState();

    const requisition = reply ? readRequisition(reply) : 'The secure connection could not be started.';
    if (this.activeBankCard !== card) {
      // Nobody is going to answer a request whose picker has been closed, and it would hold the bank's place for a day.
      if (typeof requisition === 'object')
        await this.withdraw({ bank: request.bank, name: request.name, connectionId: requisition.connectionId });
      return;
    }
    if (typeof requisition === 'string') return write('OB_bankPickerStatus', requisition);
    const bank = { institutionId: institution.value, institutionName: institution.label };
    this.activeBankCard = { ...card, ...bank };
    closePopup(picker);
    this.awaitConsent({ ...requisition, ...bank, cardName: card.cardName });
    try {
      await openExternalLink(requisition.link);
    } catch {
      write('connectionStatus', 'Pending — copy the secure link to continue');
    }
  }

  private async withdraw(request: { bank: string; name: string; connectionId: string }): Promise<void> {
    await this.lumetoService.cancelRequisition(request).catch(() => null);
    await this.refreshBankState({ bypassCache: true });
  }

  async cancelConnection(): Promise<void> {
    const { cancelConnection: name, cancelBank: bank, cancelConnectionId } = document.getElementById('abortConnection')?.dataset ?? {};
    const connectionId = normaliseConnectionId(cancelConnectionId) ?? this.watch.activeConnectionId;
    this.watch.stopConnectionWatch();
    const reply = await this.lumetoService.cancelRequisition({ bank, connectionId, name }).catch(() => null);
    if (reply?.success !== true) {
      write('connectionStatus', reply?.message || cancellationFailed);
      return this.watch.startConnectionWatch(connectionId);
    }
    this.setCardConnectionState('idle');
    await this.finishConnection({ bypassCache: false });
  }

  /** The server's newest word on the link also holds after a restart. */
  async copyConnectionUrl(): Promise<void> {
    await this.refreshBankState({ bypassCache: true });
    const { activeConnectionId } = this.watch;
    const asked = UserState.BANKS.PENDING.find(({ connectionId }) => normaliseConnectionId(connectionId) === activeConnectionId);
    await copyToClipboard(asked?.copyLink || this.copyUrlLink).catch(() => {});
  }

  /** A card that was removed takes its bank along: left linked, the bank could not be chosen for another card. */
  async forgetCard(cardId: number, cardName: string): Promise<void> {
    if (this.activeBankCard?.cardId === cardId) this.activeBankCard = null;
    const [institutionId] = [...this.bankCardMappings].find(([, card]) => card === cardName) ?? [];
    if (!institutionId) return;
    this.bankCardMappings.delete(institutionId);
    this.noteLinks();
    const linked = UserState.BANKS.CONNECTED.find(({ bank }) => bank === institutionId);
    if (!linked) return;
    await this.lumetoService.revokeConnect({ bank: institutionId, connectionId: linked.connectionId, name: linked.name }).catch(() => null);
    await this.refreshBankState();
  }

  stopConnectionWatch(): void {
    this.watch.stopConnectionWatch();
  }

  /** Which card each linked account belongs to, where that leaves no doubt. */
  async getBankCardMappings(): Promise<BankCardMapping[]> {
    if (this.bankCardMappings.size === 0) return [];
    const reply = await this.lumetoService.getBankSyncStatus().catch(() => null);
    if (reply?.success !== true || !Array.isArray(reply.accounts))
      throw new Error('Your bank accounts could not be checked. Please try again.');
    const active = reply.accounts.filter(({ connectionActive }) => connectionActive);
    return [...this.bankCardMappings].flatMap(([institution, card]) => {
      const accounts = active.filter(({ institutionId }) => institutionId === institution);
      return accounts.length === 1 ? [{ accountId: accounts[0].accountId, card }] : [];
    });
  }

  private async populateBankInstitutions(): Promise<boolean> {
    fillInstitutions(select, 'Loading Banks…');
    this.syncBankPickerConnectState();
    const reply = await this.lumetoService.getBankInstitutions(UserState.REGION).catch(() => null);
    const { CONNECTED, PENDING } = UserState.BANKS;
    const offered = offeredInstitutions(reply, [...CONNECTED, ...PENDING]);
    fillInstitutions(select, describeChoice(reply, offered), offered);
    this.syncBankPickerConnectState();
    return offered.length > 0;
  }

  /** Shows what the user has to do at the bank, and waits for the outcome. */
  private awaitConsent(consent: AwaitedConsent): void {
    const { connectionId, link, status, institutionId, institutionName } = consent;
    setupDraft.note({ consent });
    this.copyUrlLink = link;
    this.setCardConnectionState('pending');
    write('connectionHeader', institutionName);
    write('connectionStatus', titleCase(status));
    UiElement.getId('connectionLogo').setDivImage(findInstitutionLogo(institutionId));
    const cancel = { cancelConnection: institutionName, cancelBank: institutionId, cancelConnectionId: connectionId };
    Object.assign(document.getElementById('abortConnection')?.dataset ?? {}, cancel);
    openPopup(connection);
    UiElement.getOne(`#${connection} .dialog`).focus();
    this.watch.startConnectionWatch(connectionId);
    this.syncConnectionLimit();
  }

  private settleConnection({ status, resourceVersions }: ConnectionUpdate): Promise<void> {
    write('connectionStatus', titleCase(status));
    const isConnected = status === 'connected';
    if (isConnected && this.activeBankCard) this.bankCardMappings.set(this.activeBankCard.institutionId, this.activeBankCard.cardName);
    this.setCardConnectionState(isConnected ? 'connected' : 'idle');
    ApiClient.adoptResourceVersions(resourceVersions);
    return this.finishConnection({ bypassCache: true });
  }

  private async finishConnection(refresh: { bypassCache: boolean }): Promise<void> {
    const button = connectButton(this.activeBankCard?.cardId);
    // Before the refresh: the next card's picker may open while that runs.
    this.activeBankCard = null;
    this.noteLinks();
    closePopup(connection);
    this.syncConnectionLimit();
    (button?.disabled ? document.getElementById('nextOnboardPage') : button)?.focus();
    await this.refreshBankState(refresh);
  }

  private noteLinks(): void {
    setupDraft.note({ links: Object.fromEntries(this.bankCardMappings), consent: null });
  }

  private setCardConnectionState(state: ConnectionState): void {
    const { cardId, institutionName } = this.activeBankCard ?? {};
    const button = connectButton(cardId);
    if (button) this.showConnectionState(button, state, institutionName);
  }

  private showConnectionState(button: HTMLButtonElement, state: string, institutionName = ''): void {
    const isReached = this.connectionLimitReached;
    button.dataset.connectionState = state;
    button.dataset.connectionLimit = isReached ? 'reached' : 'available';
    button.disabled = state !== 'idle' || isReached;
    button.title = state === 'connected' && institutionName ? `Connected to ${institutionName}` : '';
    new UiElement(button).html(onboardingTemplates.connectContent(state as ConnectionState, isReached));
  }
}
