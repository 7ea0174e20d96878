import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import type { LumetoService } from '#core/service/lumetoService';
import { applyBanksPayload, normaliseConnectionId } from '#core/state/bankConnections';
import { UserState } from '#core/state/userState';
import type { BanksPayload } from '#domain/banks';
import { onboardingTemplates, type ConnectionState } from '../onboardingTemplates';
import { setupDraft, type SetupDraft } from '../setupDraft';
import { describeLimit } from './connectionLimit';

interface BankCardMapping {
  accountId: string;
  card: string;
}

interface Surroundings {
  /** The connection that is being asked for, if any. */
  awaitedConnection(): string | null;
  onLimit(): void;
}

const connectButtons = () => [...document.querySelectorAll<HTMLButtonElement>('.OB_connectBankAccount')];
export const connectButton = (cardId: number | undefined) =>
  connectButtons().find(({ dataset }) => dataset.ob_connect_card_id === String(cardId));
export const connectButtonOf = (cardName: string) => connectButtons().find(({ dataset }) => dataset.ob_card_name === cardName);

/** Which card of the wizard is linked to which bank, and whether there is room for another. */
export class LinkedCards {
  isLimitReached = false;
  /** Card names by institution id, in the order in which the banks were linked. */
  readonly #cards = new Map<string, string>();

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly surroundings: Surroundings,
  ) {}

  /** Takes up the links of a set-up that was left midway, as far as the server still has them. */
  async resume(links: SetupDraft['links']): Promise<BanksPayload | null> {
    for (const [institutionId, cardName] of Object.entries(links)) this.add(institutionId, cardName);
    const reply = await this.refreshBankState();
    for (const [institutionId, cardName] of this.#cards) {
      const linked = UserState.BANKS.CONNECTED.find(({ bank }) => bank === institutionId);
      const button = connectButtonOf(cardName);
      if (button) this.showConnectionState(button, 'connected', linked?.name);
      else this.#cards.delete(institutionId);
    }
    return reply;
  }

  add(institutionId: string, cardName: string): void {
    this.#cards.set(institutionId, cardName);
  }

  /** A card that was removed takes its bank along: left linked, the bank could not be chosen for another card. */
  async forget(cardName: string): Promise<void> {
    const [institutionId] = [...this.#cards].find(([, card]) => card === cardName) ?? [];
    if (!institutionId) return;
    this.#cards.delete(institutionId);
    this.note();
    const linked = UserState.BANKS.CONNECTED.find(({ bank }) => bank === institutionId);
    if (!linked) return;
    await this.lumetoService.revokeConnect({ bank: institutionId, connectionId: linked.connectionId, name: linked.name }).catch(() => null);
    await this.refreshBankState();
  }

  /** No consent is awaited any more. */
  note(): void {
    setupDraft.note({ links: Object.fromEntries(this.#cards), consent: null });
  }

  /** Null when the server can't be reached; what is known then stays. */
  async refreshBankState({ bypassCache = false } = {}): Promise<BanksPayload | null> {
    const reply = (await this.lumetoService.getBanks({ bypassCache }).catch(() => null)) as BanksPayload | null;
    if (reply?.success === true) {
      applyBanksPayload(reply);
      this.#dropLostLinks();
      this.syncConnectionLimit();
    }
    return reply;
  }

  syncConnectionLimit(): void {
    const { CONNECTED, PENDING } = UserState.BANKS;
    // One that was just linked counts also when the lists could not be read again.
    const unlisted = [...this.#cards.keys()].filter((id) => !CONNECTED.some(({ bank }) => bank === id));
    const awaited = this.surroundings.awaitedConnection();
    const isListed = [...CONNECTED, ...PENDING].some(({ connectionId }) => normaliseConnectionId(connectionId) === awaited);
    // A connection holds its place from the moment it was asked for.
    const limit = describeLimit(CONNECTED.length + unlisted.length, PENDING.length + (awaited && !isListed ? 1 : 0));
    this.isLimitReached = limit.isReached;
    write('OB_bankConnectionLimitSummary', limit.summary);
    write('OB_bankConnectionLimitBadge', limit.badge);
    UiElement.getId('OB_bankConnectionLimitBadge').dataset('state', limit.isReached ? 'limit' : 'available');
    for (const button of connectButtons()) {
      const state = button.dataset.connectionState ?? 'idle';
      if (state === 'idle') this.showConnectionState(button, state);
    }
    this.surroundings.onLimit();
  }

  showConnectionState(button: HTMLButtonElement, state: ConnectionState, institutionName = ''): void {
    const isReached = this.isLimitReached;
    button.dataset.connectionState = state;
    button.dataset.connectionLimit = isReached ? 'reached' : 'available';
    button.disabled = state !== 'idle' || isReached;
    button.title = state === 'connected' && institutionName ? `Connected to ${institutionName}` : '';
    new UiElement(button).html(onboardingTemplates.connectContent(state, isReached, button.dataset.ob_card_name ?? ''));
  }

  /** Which card each linked account belongs to, where that leaves no doubt. */
  async getBankCardMappings(): Promise<BankCardMapping[]> {
    if (this.#cards.size === 0) return [];
    const reply = await this.lumetoService.getBankSyncStatus().catch(() => null);
    if (reply?.success !== true || !Array.isArray(reply.accounts))
      throw new Error('Your bank accounts could not be checked. Please try again.');
    const active = reply.accounts.filter(({ connectionActive }) => connectionActive);
    return [...this.#cards].flatMap(([institution, card]) => {
      const accounts = active.filter(({ institutionId }) => institutionId === institution);
      return accounts.length === 1 ? [{ accountId: accounts[0].accountId, card }] : [];
    });
  }

  /** A bank that has ended its link is connected to no card any more. */
  #dropLostLinks(): void {
    for (const [institutionId, cardName] of this.#cards) {
      if (UserState.BANKS.CONNECTED.some(({ bank }) => bank === institutionId)) continue;
      this.#cards.delete(institutionId);
      const button = connectButtonOf(cardName);
      if (button) this.showConnectionState(button, 'idle');
    }
  }
}
