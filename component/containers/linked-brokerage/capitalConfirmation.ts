import { Modal } from '#containers/shared-ui/modal';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { MoneyField } from '#core/elements/moneyField';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import type { SnapTradeService } from '#core/service/snapTradeService';
import { isTourActive } from '#core/service/tourGate';
import { FinancialState } from '#core/state/financialState';
import type { CapitalAccount, HeldAtOpening } from '#domain/brokerages';
import { describeCapital, describeReportedValue, firstAmount, isRestoring } from './capitalWords';

declare module '#core/eventBus' {
  interface Topics {
    /** Every brokerage account with the amount that is deducted for it. */
    'BrokerageCapital:Accounts': CapitalAccount[];
    'BrokerageCapital:AtOpening': HeldAtOpening[];
    /** Brings them up to date. */
    'BrokerageCapital:Read': void;
  }
}

const amountField = 'settingsCapitalAmount';
const controls = ['settingsCapitalConfirm', 'settingsCapitalLater', 'settingsCapitalNext', amountField];
const keyOf = ({ accountId, fingerprint }: CapitalAccount) => `${accountId}:${fingerprint}`;
const showError = (text: string) => write('settingsCapitalError', text);

interface LoadRequest {
  /** The user has asked for it, and gets the dialog or a reason. */
  interactive?: boolean;
  accountId?: string;
}

/** Has the user say what was paid into a brokerage account, where its history can't prove it. */
export class CapitalConfirmation {
  private loading = false;
  private saving = false;
  /** Null after a failed load, so that the next figures ask again. */
  private wasRequired: boolean | null = false;
  private queued: LoadRequest | null = null;
  /** The accounts to go through; the first is on show. */
  private accounts: CapitalAccount[] = [];
  /** What the field was filled with: anything else was typed. */
  private proposed = '';
  private readonly prompted = new Set<string>();
  private readonly modal = new Modal({
    id: 'settingsCapitalPopup',
    closeButtonId: 'settingsCapitalLater',
    firstFocusId: amountField,
    fadeMs: 120,
    onDismiss: () => this.close(),
  });

  constructor(private readonly service: SnapTradeService) {}

  init(): void {
    document.getElementById('settingsCapitalForm')?.addEventListener('submit', (event) => {
      event.preventDefault();
      void this.save();
    });
    document.getElementById('settingsCapitalNext')?.addEventListener('click', () => this.showNext());
    window.addEventListener('focus', () => !this.modal.isOpen && void this.load());
  }

  /** The main account's figures say by themselves that something has to be confirmed, or no more. */
  check(): void {
    const isRequired = FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED;
    if (isRequired === this.wasRequired) return;
    this.wasRequired = isRequired;
    void this.load();
  }

  /** One at a time. What is asked for meanwhile needs newer figures, and a question of the user's is never dropped. */
  async load(request: LoadRequest = {}): Promise<void> {
    if (isTourActive()) return;
    if (this.loading || this.saving) {
      if (request.interactive || !this.queued) this.queued = request;
      return;
    }
    this.loading = true;
    const reply = await this.service.getCapital().catch(() => null);
    this.loading = false;
    const { queued } = this;
    this.queued = null;
    if (queued) return this.load(queued.interactive ? queued : request);
    if (isTourActive()) return;
    if (reply?.success !== true || !Array.isArray(reply.accounts)) return this.showFailure(request);
    this.take(reply.accounts, request);
    EventBus.set('BrokerageCapital:AtOpening', reply.atOpening ?? []);
  }

  private take(all: CapitalAccount[], { interactive = false, accountId }: LoadRequest): void {
    EventBus.emit('BrokerageCapital:Status', { confirmationRequired: all.some((account) => account.confirmationRequired) });
    EventBus.set('BrokerageCapital:Accounts', all);
    const isAsked = (account: CapitalAccount) =>
      accountId ? account.accountId === accountId : interactive || account.confirmationRequired;
    const ready = all.filter((account) => account.ready && isAsked(account));
    const accounts = [...ready.filter((each) => each.confirmationRequired), ...ready.filter((each) => !each.confirmationRequired)];
    const [first] = accounts;
    if (interactive && !first) return this.close();
    if (!interactive && this.modal.isOpen) return this.followShown(all);
    if (!first || (!interactive && this.prompted.has(keyOf(first)))) return;
    this.prompted.add(keyOf(first));
    if (interactive) {
      // The others that wait come after the one that was asked for.
      const others = all.filter((each) => each.ready && each.confirmationRequired && !accounts.includes(each));
      this.accounts = [...accounts, ...(first.confirmationRequired ? others : [])];
      return this.open();
    }
    EventBus.emit('Notification:Show', {
      sourceKey: `brokerage-capital:${keyOf(first)}`,
      tone: 'warning',
      eyebrow: 'Investment accounting',
      title: 'Confirm your brokerage amount',
      message: `Confirm the amount reserved from Main for ${first.label || 'your brokerage account'} in Connected Accounts in Settings.`,
      action: { event: 'BrokerageCapital:Review', label: 'Confirm amount' },
    });
  }

  /** Somebody else may have answered what is on show, and its figures may have moved: what was typed then has to be checked again. */
  private followShown(all: readonly CapitalAccount[]): void {
    const [shown] = this.accounts;
    const present = this.accounts.flatMap(({ accountId }) => all.find((account) => account.accountId === accountId) ?? []);
    const [first] = present;
    if (first?.accountId !== shown.accountId || (shown.confirmationRequired && !first.confirmationRequired)) return this.close();
    this.accounts = present;
    this.describe(first);
    if (first.fingerprint === shown.fingerprint) return;
    if (this.field.value === this.proposed) this.propose(first);
    else showError('The figures of this account have changed. Check the amount again.');
  }

  private showFailure({ interactive }: LoadRequest): void {
    this.wasRequired = null;
    if (this.modal.isOpen) return showError('The account records could not be loaded. Please try again.');
    if (!interactive) return;
    EventBus.emit('Notification:Show', {
      tone: 'warning',
      title: 'Account records unavailable',
      message: 'Refresh Connected Accounts in Settings and try again.',
    });
  }

  private open(): void {
    const [account] = this.accounts;
    this.describe(account);
    this.propose(account);
    showError('');
    // In a narrow window it would lie over the buttons.
    EventBus.emit('Notification:DismissToast');
    UiElement.getId('settingsCapitalNext').el!.hidden = this.accounts.length < 2;
    if (!this.modal.isOpen && !document.getElementById('settingsContainer')?.checkVisibility())
      EventBus.emit('Settings:OpenTab', { tab: 'connected-accounts' });
    this.modal.open();
    this.field.focus();
  }

  private get field(): HTMLInputElement {
    return document.getElementById(amountField) as HTMLInputElement;
  }

  private describe(account: CapitalAccount): void {
    const { title, description, suggestion } = describeCapital(account);
    write('settingsCapitalTitle', title);
    write('settingsCapitalDescription', description);
    write('settingsCapitalSuggestion', suggestion);
    write('settingsCapitalAccount', account.label);
    write('settingsCapitalReportedValue', describeReportedValue(account));
    write('settingsCapitalCurrency', `Invested + cash for Main (${account.currency})`);
  }

  private propose(account: CapitalAccount): void {
    MoneyField.mark(this.field, { isSigned: true, currency: account.currency, places: 3 });
    MoneyField.write(this.field, firstAmount(account));
    this.field.readOnly = isRestoring(account);
    this.proposed = this.field.value;
  }

  private showNext(): void {
    if (this.saving || this.accounts.length < 2) return;
    const [first, ...others] = this.accounts;
    this.accounts = [...others, first];
    this.open();
  }

  private async save(): Promise<void> {
    const [account, ...others] = this.accounts;
    if (this.saving || !account) return;
    const { amount, problem = 'Enter the amount that was paid in.' } = MoneyField.read(amountField);
    if (amount === null) return MoneyField.refuse(amountField, problem);
    const { accountId, currency, fingerprint } = account;
    const reply = await keepFocus(async () => {
      this.setSaving(true);
      const answer = await this.service.confirmCapital({ accountId, amount: String(amount), currency, fingerprint }).catch(() => null);
      this.setSaving(false);
      return answer;
    });
    if (reply?.success !== true) {
      showError(reply?.message || 'The amount could not be confirmed. Please try again.');
      // The refusal may rest on newer figures, and the next try has to name them.
      return this.load();
    }
    EventBus.emit('Portfolio:Invalidated', { source: 'snaptrade-capital-confirmation', refreshFinancialSummary: true });
    this.accounts = others.filter((each) => each.confirmationRequired);
    if (this.accounts.length > 0) this.open();
    else this.close();
    await this.load();
  }

  private close(): void {
    if (this.saving) return;
    this.accounts = [];
    this.modal.close();
  }

  private setSaving(isSaving: boolean): void {
    this.saving = isSaving;
    if (isSaving) showError('');
    for (const id of controls) (document.getElementById(id) as HTMLInputElement).disabled = isSaving;
  }
}
