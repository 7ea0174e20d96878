import { Modal } from '#containers/shared-ui/modal';
import { untilUserIsFree } from '#containers/shared-ui/unfinished/userBusy';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { pause } from '#core/motion/motion';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { BankConnection, BankRecovery as Recovery, RecoveryChoice } from '#domain/banks';
import { appendError } from './connectionRequest';

type RecoverableConnection = BankConnection & { recovery: Recovery };

const secondClickMs = 1000;
const choices: readonly RecoveryChoice[] = ['import', 'review', 'ignore'];
const saveFailed = 'Your choice could not be saved. Missed transactions are still waiting. Try again.';
const longDate = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' });

const nameOf = ({ name }: BankConnection) => name || 'Your bank';
const choiceButtons = () => document.querySelectorAll<HTMLButtonElement>('[data-bank-recovery-choice]');

function isRecoverable(connection: BankConnection): connection is RecoverableConnection {
  return connection.recovery !== undefined;
}

/** Empty for anything but a day. */
function describeDay(day: string): string {
  const time = Date.parse(`${day}T12:00:00Z`);
  return Number.isNaN(time) ? '' : longDate.format(time);
}

/** Tells of banks that have let Lumeto out, and asks what becomes of the days that were missed. */
export class BankRecovery {
  private readonly promptedRenewals = new Set<string>();
  private readonly deferredRecoveries = new Set<string>();
  private recoveryConnection: RecoverableConnection | null = null;
  private recoverySaving = false;
  private looks = 0;
  private readonly modal = new Modal({
    id: 'bankRecoveryPopup',
    closeButtonId: 'bankRecoveryLater',
    firstFocusId: 'bankRecoveryReview',
    fadeMs: 100,
    onDismiss: () => this.deferBankRecovery(),
  });

  constructor(
    private readonly service: LumetoService,
    /** Reads the lists anew once a choice was saved. */
    private readonly onSaved: () => Promise<unknown>,
  ) {}

  /** The notification store shows each of them once. */
  showBankRenewalPrompt(): void {
    const { CONNECTED, ATTENTION } = UserState.BANKS;
    const asked = this.recoveryConnection?.connectionId;
    // Another device has chosen meanwhile: a choice made here would change nothing.
    if (!this.recoverySaving && !CONNECTED.some((each) => isRecoverable(each) && each.connectionId === asked))
      this.closeBankRecoveryPrompt();
    const missed = CONNECTED.filter(isRecoverable);
    if (missed.length > 0) void this.askOnceIdle();
    for (const connection of missed)
      EventBus.emit('Notification:Show', {
        sourceKey: `bank-recovery:${connection.connectionId}`,
        action: { event: 'LinkedBank:OpenRecovery', label: 'Review recovery' },
        eyebrow: 'Bank connections',
        title: 'Recover missed bank activity',
        message: `${nameOf(connection)} is verified. Choose how to handle missed transactions.`,
        tone: 'warning',
      });
    const lost = ATTENTION.filter(
      ({ status, connectionId }) => status === 'expired' && connectionId && !this.promptedRenewals.has(connectionId),
    );
    for (const { connectionId } of lost) this.promptedRenewals.add(connectionId);
    for (const connection of lost)
      EventBus.emit('Notification:Show', {
        sourceKey: `bank-renewal:${connection.connectionId}`,
        action: { event: 'LinkedBank:RenewAccess', label: 'Reconnect' },
        duration: 0,
        eyebrow: 'Bank connections',
        title: 'Reconnect your bank',
        message: `${nameOf(connection)}: bank access has expired. Reconnect to recover available missed transactions.`,
        tone: 'warning',
      });
  }

  /** The notice has often gone before the user is back from the bank's page. Whoever says "Later" is asked again with the next start. */
  private async askOnceIdle(): Promise<void> {
    const look = (this.looks += 1);
    // At once, or from an earlier look, the next bank's question would take the second click of a double one.
    await pause(secondClickMs);
    await untilUserIsFree();
    if (look === this.looks && this.deferredRecoveries.size === 0) this.showBankRecoveryPrompt();
  }

  /** Of this connection, or of the first that has missed something. */
  showBankRecoveryPrompt(connectionId?: string): void {
    this.deferredRecoveries.clear();
    const candidates = UserState.BANKS.CONNECTED.filter(isRecoverable).filter(
      (connection) => connectionId === undefined || connection.connectionId === connectionId,
    );
    const shownId = this.recoveryConnection?.connectionId;
    if (this.recoverySaving || candidates.some((candidate) => candidate.connectionId === shownId)) return;
    this.closeBankRecoveryPrompt();
    const [connection] = candidates;
    if (!connection) return;
    this.recoveryConnection = connection;
    const date = describeDay(connection.recovery.fromDate);
    const since = date ? `from ${date}` : 'since the last sync';
    write('bankRecoveryDescription', `${nameOf(connection)} is verified. How should Lumeto handle missed transactions ${since}?`);
    write('bankRecoveryImport', date ? `Import from ${date}` : 'Import transactions');
    write('bankRecoveryError', '');
    this.modal.open();
  }

  async saveBankRecoveryChoice(choice: string): Promise<void> {
    const connection = this.recoveryConnection;
    const recoveryChoice = choices.find((known) => known === choice);
    if (!connection || this.recoverySaving || !recoveryChoice) return;
    const { connectionId, recovery } = connection;
    this.setSaving(true);
    write('bankRecoveryError', 'Saving your choice…');
    const reply = await this.service.updateBankSyncAccount(recovery.accountId, { connectionId, recoveryChoice }).catch(() => null);
    if (reply?.success === true) {
      if (this.recoveryConnection === connection) this.closeBankRecoveryPrompt();
      // The choice holds whatever becomes of the reading; news of it come too.
      await this.onSaved().catch(() => {});
    } else this.refuse(reply?.message || saveFailed);
    this.setSaving(false);
    if (!this.recoveryConnection && !this.deferredRecoveries.has(connectionId)) this.showBankRenewalPrompt();
  }

  private refuse(message: string): void {
    if (this.recoveryConnection) return write('bankRecoveryError', message);
    // The dialog was closed meanwhile.
    const action = { event: 'LinkedBank:OpenSettingsConnection', label: 'Open Settings' } as const;
    appendError({ title: 'Choice Not Saved', message, action });
  }

  private deferBankRecovery(): void {
    if (this.recoveryConnection) this.deferredRecoveries.add(this.recoveryConnection.connectionId);
    this.closeBankRecoveryPrompt();
  }

  private closeBankRecoveryPrompt(): void {
    this.recoveryConnection = null;
    this.modal.close();
  }

  private setSaving(isSaving: boolean): void {
    this.recoverySaving = isSaving;
    for (const button of choiceButtons()) button.disabled = isSaving;
  }
}
