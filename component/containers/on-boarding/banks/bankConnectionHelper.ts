import {
  chosenInstitution,
  describeChoice,
  fillInstitutions,
  noteOf,
  offeredInstitutions,
  reasonOf,
  showInstitutionLogo,
} from '#containers/linked-bank/institutionChoice';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { openExternalLink } from '#core/hostBridge';
import { copyToClipboard, titleCase } from '#core/markup';
import { ApiClient } from '#core/service/apiClient';
import { ConnectionWatch } from '#core/service/connectionWatch';
import type { LumetoService } from '#core/service/lumetoService';
import { normaliseConnectionId, resolveConnectionStatus } from '#core/state/bankConnections';
import { UserState } from '#core/state/userState';
import type { ConnectionUpdate } from '#domain/banks';
import { leaveEndedSession } from '../endedSession';
import type { ConnectionState } from '../onboardingTemplates';
import { closePopup, isPopupOpen, openPopup } from '../popups';
import { setupDraft, type AwaitedConsent, type SetupDraft } from '../setupDraft';
import { connectButton, connectButtonOf, LinkedCards } from './linkedCards';
import { readRequisition } from './requisition';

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

/** Links the cards of the wizard to their banks. */
export class BankConnectionHelper {
  private activeBankCard: ActiveBankCard | null = null;
  private isStarting = false;
  private copyUrlLink = '';
  private readonly watch = new ConnectionWatch(
    () => this.cards.refreshBankState({ bypassCache: true }),
    (update) => this.settleConnection(update),
  );
  readonly cards: LinkedCards;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly warn: (title: string, message: string) => void,
  ) {
    this.cards = new LinkedCards(lumetoService, {
      awaitedConnection: () => this.watch.activeConnectionId,
      onLimit: () => this.syncBankPickerConnectState(),
    });
  }

  /** Takes up the links of a set-up that was left midway, as far as the server still has them. */
  async resume({ links = {}, consent }: Partial<SetupDraft>): Promise<void> {
    const reply = await this.cards.resume(links);
    const button = consent && connectButtonOf(consent.cardName);
    if (!button) return;
    this.activeBankCard = { ...consent, cardId: Number(button.dataset.ob_connect_card_id) };
    const outcome = resolveConnectionStatus(consent.connectionId, reply);
    if (outcome) await this.settleConnection(outcome);
    else this.awaitConsent(consent);
  }

  syncBankPickerConnectState(): void {
    const button = document.getElementById('OB_openBankingConnect') as HTMLButtonElement | null;
    if (button) button.disabled = this.cards.isLimitReached || this.isStarting || !chosenInstitution(select);
  }

  async openBankPicker(button: HTMLElement): Promise<void> {
    await this.cards.refreshBankState({ bypassCache: UserState.BANKS.PENDING.length > 0 });
    if (this.cards.isLimitReached) {
      const message = 'You already have the maximum number of active or pending bank connections. You can manage them later in Settings.';
      return this.warn('Connection Limit Reached', message);
    }
    const cardId = Number(button.dataset.ob_connect_card_id);
    const cardName = button.dataset.ob_card_name ?? '';
    // The card may be gone meanwhile, or its page turned.
    if (!Number.isSafeInteger(cardId) || !cardName || !button.checkVisibility()) return;
    const card = { cardId, cardName, institutionId: '', institutionName: '' };
    this.activeBankCard = card;
    write('OB_bankPickerCard', cardName);
    write('OB_bankPickerStatus', 'Loading available banks…');
    openPopup(picker);
    UiElement.getId('OB_closeBankPicker').focus();

    const { isOffered, note } = await this.populateBankInstitutions();
    if (this.activeBankCard !== card) return;
    const cameAlong =
      UserState.BANKS.CONNECTED.length > 0 ? 'A bank that you have connected isn’t listed: all its accounts came along.' : '';
    write('OB_bankPickerStatus', note || cameAlong || (isOffered ? '' : 'Bank selection is temporarily unavailable.'));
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
    if (!card || this.cards.isLimitReached || this.isStarting) return;
    const institution = chosenInstitution(select);
    if (!institution) return void UiElement.getId('OB_bankInstitution').invalidInput();

    write('OB_bankPickerStatus', 'Preparing the secure bank handoff…');
    this.isStarting = true;
    this.syncBankPickerConnectState();
    const request = { bank: institution.value, name: institution.label, region: UserState.REGION };
    const reply = await this.lumetoService.bankConnect(request).catch(() => null);
    if (leaveEndedSession(reply)) return;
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
    await this.cards.refreshBankState({ bypassCache: true });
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
    await this.cards.refreshBankState({ bypassCache: true });
    const { activeConnectionId } = this.watch;
    const asked = UserState.BANKS.PENDING.find(({ connectionId }) => normaliseConnectionId(connectionId) === activeConnectionId);
    await copyToClipboard(asked?.copyLink || this.copyUrlLink).catch(() => {});
  }

  async forgetCard(cardId: number, cardName: string): Promise<void> {
    if (this.activeBankCard?.cardId === cardId) this.activeBankCard = null;
    await this.cards.forget(cardName);
  }

  stopConnectionWatch(): void {
    this.watch.stopConnectionWatch();
  }

  private async populateBankInstitutions(): Promise<{ isOffered: boolean; note: string }> {
    fillInstitutions(select, 'Loading Banks…');
    this.syncBankPickerConnectState();
    const reply = await this.lumetoService.getBankInstitutions(UserState.REGION).catch(() => null);
    const { CONNECTED, PENDING } = UserState.BANKS;
    const offered = offeredInstitutions(reply, [...CONNECTED, ...PENDING]);
    fillInstitutions(select, describeChoice(reply, offered), offered);
    this.syncBankPickerConnectState();
    return { isOffered: offered.length > 0, note: reasonOf(reply) || noteOf(reply) };
  }

  /** Shows what the user has to do at the bank, and waits for the outcome. */
  private awaitConsent(consent: AwaitedConsent): void {
    const { connectionId, link, status, institutionId, institutionName } = consent;
    setupDraft.note({ consent });
    this.copyUrlLink = link;
    this.setCardConnectionState('pending');
    write('connectionHeader', institutionName);
    write('connectionStatus', titleCase(status));
    showInstitutionLogo(institutionId);
    const cancel = { cancelConnection: institutionName, cancelBank: institutionId, cancelConnectionId: connectionId };
    Object.assign(document.getElementById('abortConnection')?.dataset ?? {}, cancel);
    openPopup(connection);
    UiElement.getOne(`#${connection} .dialog`).focus();
    this.watch.startConnectionWatch(connectionId);
    this.cards.syncConnectionLimit();
  }

  private settleConnection({ status, resourceVersions }: ConnectionUpdate): Promise<void> {
    write('connectionStatus', titleCase(status));
    const isConnected = status === 'connected';
    if (isConnected && this.activeBankCard) this.cards.add(this.activeBankCard.institutionId, this.activeBankCard.cardName);
    this.setCardConnectionState(isConnected ? 'connected' : 'idle');
    ApiClient.adoptResourceVersions(resourceVersions);
    return this.finishConnection({ bypassCache: true });
  }

  private async finishConnection(refresh: { bypassCache: boolean }): Promise<void> {
    const button = connectButton(this.activeBankCard?.cardId);
    // Before the refresh: the next card's picker may open while that runs.
    this.activeBankCard = null;
    this.cards.note();
    closePopup(connection);
    this.cards.syncConnectionLimit();
    (button?.disabled ? document.getElementById('nextOnboardPage') : button)?.focus();
    await this.cards.refreshBankState(refresh);
  }

  private setCardConnectionState(state: ConnectionState): void {
    const { cardId, institutionName } = this.activeBankCard ?? {};
    const button = connectButton(cardId);
    if (button) this.cards.showConnectionState(button, state, institutionName);
  }
}
