import '#containers/shared-ui/select/customSelect';
import { EventBus } from '#core/eventBus';
import { findInstitutionLogo } from '#core/ledger/bankLogos';
import type { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import { UserState } from '#core/state/userState';
import { countReview, RESERVE, type BankAccount, type BankConnection } from '#domain/banks';
import { FoldOuts } from '../foldOuts';
import type { MappingsDialog } from '../mappings/mappingsDialog';
import { formatDate, formatDateTime, formatNextSync, getAccountLabel } from './accountWords';
import { bankSyncAccount, type ShownAccount } from './bankTemplates';

type AccountChange = Parameters<LumetoService['updateBankSyncAccount']>[1];

/** What a control of an account's settings changes, by its data attribute. */
const changes: Record<string, (control: HTMLInputElement) => AccountChange> = {
  bank_sync_card: ({ value }) => ({ configuredCard: value === 'none' ? null : value }),
  bank_sync_timezone: ({ value }) => ({ timezone: value }),
  bank_sync_auto_sync: ({ checked }) => ({ autoSyncEnabled: checked }),
  bank_sync_auto_import: ({ checked }) => ({ autoImportEnabled: checked }),
};

declare module '#core/eventBus' {
  interface Topics {
    /** Before it is sent, for the review to name the payments in whose forms the user has typed something. */
    'BankSync:SettingChosen': AccountChange;
    /** Opens the settings of an account where its card is chosen. */
    'BankSync:ChooseCard': string;
  }
}

/** The accounts that linked banks have shared, and how each is synced. Every change is saved at once. */
export class BankSyncSettings {
  private accounts: BankAccount[] = [];
  /** Also those of banks that let nobody in at present. */
  private known: readonly BankAccount[] = [];
  private readonly foldOuts = new FoldOuts('data-bank_sync_settings', 'data-bank_sync_manage_button');
  /** A reading that a newer one has overtaken says nothing any more. */
  private reading = 0;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly mappings: MappingsDialog,
    private readonly render: () => void,
    private readonly redraw: (accountId: string) => void,
  ) {}

  attachListeners(list: HTMLElement): void {
    list.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('.bankSyncAccountManage');
      if (button) this.foldOuts.toggle(button.dataset.bank_sync_account!);
      const mappings = (target as Element).closest<HTMLElement>('.bankSyncMappings')?.dataset.bank_sync_account;
      const account = this.accounts.find(({ accountId }) => accountId === mappings);
      if (account) this.mappings.open(account.accountId, getAccountLabel(account, this.accounts));
    });
    list.addEventListener('change', ({ target }) => void this.handleSettingChange(target as HTMLInputElement));
  }

  /** False when the server didn't answer; what is known stays. */
  async refreshStatus(): Promise<boolean> {
    if (isTourActive()) return true;
    const reading = (this.reading += 1);
    const reply = await this.lumetoService.getBankSyncStatus().catch(() => null);
    if (isTourActive() || reading !== this.reading) return true;
    if (reply?.success !== true || !Array.isArray(reply.accounts)) return false;
    this.known = reply.accounts;
    this.accounts = reply.accounts.filter(({ connectionActive, mappingCounts }) => connectionActive || Number(mappingCounts?.paused) > 0);
    return true;
  }

  /** For whoever was sent here because an account has no card. */
  async showCardChoice(accountId: string): Promise<void> {
    if (!this.accounts.some((known) => known.accountId === accountId)) await this.refreshStatus();
    this.foldOuts.keepOpen(accountId);
    this.render();
    focusSetting('bank_sync_card', accountId);
  }

  /** How many payments of a bank wait for the user. */
  countReview(bank: string): number {
    return countReview(this.known.filter(({ institutionId }) => institutionId === bank));
  }

  cards() {
    const accounts = EventBus.get('ProductTour:Connections')?.bankAccounts ?? this.accounts;
    const { DEBIT, CREDIT } = UserState.CARDS;
    const cards = [...new Set([...DEBIT, ...CREDIT, RESERVE])].filter(Boolean);
    return accounts.map((account) => bankSyncAccount(this.describe(account, accounts, cards), cards));
  }

  private describe(account: BankAccount, accounts: readonly BankAccount[], cards: readonly string[]): ShownAccount {
    const connection = getConnection(account);
    const { timezone, institutionId, institutionName, accountId } = account;
    return {
      ...account,
      // One that has left the settings takes no payments any more.
      configuredCard: cards.find((card) => card === account.configuredCard) ?? null,
      accountLabel: getAccountLabel(account, accounts),
      logo: findInstitutionLogo(institutionId),
      bank: connection?.bank || institutionId,
      connectionId: connection?.connectionId ?? '',
      name: connection?.name || institutionName || 'Connected bank',
      lastSyncedLabel: formatDateTime(account.quotas?.transactions?.lastSuccessAt, timezone),
      connectionEndsLabel: formatDate(account.connectionEndsAt, timezone),
      nextSyncLabel: formatNextSync(account),
      recovery: connection?.recovery?.accountId === accountId ? connection.recovery : undefined,
      isOpen: this.foldOuts.isOpen(accountId),
    };
  }

  private async handleSettingChange(control: HTMLInputElement): Promise<void> {
    const setting = Object.keys(changes).find((name) => control.dataset[name]);
    if (!setting) return;
    const accountId = control.dataset[setting]!;
    const change = changes[setting](control);
    EventBus.emit('BankSync:SettingChosen', change);
    const hasFocus = document.activeElement === control;
    control.disabled = true;
    const reply = await this.lumetoService.updateBankSyncAccount(accountId, change).catch(() => null);
    control.disabled = false;
    if (reply?.success === true)
      this.accounts = this.accounts.map((known) => (known.accountId === accountId ? (reply.account ?? known) : known));
    else {
      const message = reply?.message || 'The account setting could not be saved.';
      EventBus.emit('Notification:Show', { eyebrow: 'Bank Sync', title: 'Setting Not Saved', message, tone: 'error' });
      await this.refreshStatus();
      // What the user chose stands in the control alone, and the card looks as before.
      this.redraw(accountId);
    }
    this.render();
    // A disabled control has lost it.
    if (hasFocus && document.activeElement === document.body) focusSetting(setting, accountId);
    if (reply?.success === true) EventBus.emit('BankSync:Refresh');
  }
}

function focusSetting(setting: string, accountId: string): void {
  document.querySelector<HTMLElement>(`[data-${setting}="${CSS.escape(accountId)}"]`)?.focus();
}

/** Also a lost one: its accounts can still be disconnected. */
function getConnection({ institutionId, accountId }: BankAccount): BankConnection | undefined {
  const { CONNECTED, ATTENTION } = UserState.BANKS;
  return [...CONNECTED, ...ATTENTION].find(({ bank, id }) => bank === institutionId && id?.includes(accountId));
}
