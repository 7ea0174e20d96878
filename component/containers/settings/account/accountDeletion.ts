import { forgetUser, leaveWorkspace } from '#containers/auth/signOut';
import { Modal } from '#containers/shared-ui/modal';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { getDeviceId, isOffline } from '#core/hostBridge';
import type { ReplyTo } from '#core/service/contractClient';
import type { LumetoService } from '#core/service/lumetoService';
import { QemClient } from '#core/usage/qemClient';
import type { BodyOf } from '#domain/api/contract';
import { writeStatus } from './accountStatus';

type Field = 'settingsDeleteAccountPassword' | 'settingsDeleteAccountConfirmInput';

const fieldIds: Field[] = ['settingsDeleteAccountPassword', 'settingsDeleteAccountConfirmInput'];
const statusId = 'settingsDeleteAccountStatus';
const farewellMs = 2000;
const mostAttempts = 3;
const unavailable = 'Unable to delete your account right now. Please try again.';

const field = (id: Field) => document.getElementById(id) as HTMLInputElement;
const button = (id: string) => document.getElementById(id) as HTMLButtonElement;

/** At once while there is a connection. */
function connectionBack(): Promise<void> {
  if (!isOffline()) return Promise.resolve();
  return new Promise((goOn) => {
    const unsubscribe = EventBus.subscribe('Network:Restored', () => {
      unsubscribe();
      goOn();
    });
  });
}

/** The way out of Lumeto. It ends at once, or when the last bank or brokerage has let go. */
export class AccountDeletion {
  #isDeleting = false;
  /** A request got no answer, and may have been carried out. */
  #isUnanswered = false;
  /** Of a deletion that goes on by itself; there is no session left to ask with. */
  #receipt: string | null = null;
  readonly #modal = new Modal({
    id: 'settingsDeleteAccountPopup',
    closeButtonId: 'settingsDeleteAccountCancel',
    fadeMs: 120,
    onDismiss: () => this.close(),
  });

  constructor(private readonly service: LumetoService) {}

  onInit(): void {
    UiEvents.onClick('#settingsDeleteAccount', () => this.#open());
    for (const id of fieldIds) field(id).addEventListener('input', () => this.#syncSubmit());
    UiElement.onEvent('settingsDeleteAccountForm', 'submit', 'Settings:deleteAccount', (event) => {
      event.preventDefault();
      void (this.#receipt === null ? this.#delete() : this.#askStatus(this.#receipt));
    });
  }

  /** False while the deletion runs. After it the only way on is the sign-in page. */
  close(): boolean {
    if (this.#receipt !== null) void leaveWorkspace();
    if (this.#isDeleting) return false;
    this.#isUnanswered = false;
    this.#setDeleting(false);
    this.#modal.close();
    this.#clear();
    return true;
  }

  #open(): void {
    this.#clear();
    this.#modal.open();
    requestAnimationFrame(() => field('settingsDeleteAccountPassword').focus());
  }

  #clear(): void {
    for (const id of fieldIds) field(id).value = '';
    writeStatus(statusId, '');
    this.#syncSubmit();
  }

  #syncSubmit(): void {
    const submit = button('settingsDeleteAccountSubmit');
    submit.disabled = this.#isDeleting || !field(fieldIds[0]).value || field(fieldIds[1]).value.trim() !== 'DELETE';
    submit.textContent = this.#isDeleting ? 'Deleting' : 'Delete Account';
  }

  #setDeleting(isDeleting: boolean): void {
    this.#isDeleting = isDeleting;
    // The end of the session is no news to whoever ended it.
    EventBus.set('Account:Deleting', isDeleting || this.#isUnanswered);
    for (const id of fieldIds) field(id).disabled = isDeleting;
    button('settingsDeleteAccountCancel').disabled = isDeleting;
    this.#syncSubmit();
  }

  async #delete(): Promise<void> {
    if (this.#isDeleting || button('settingsDeleteAccountSubmit').disabled) return;
    const [currentPassword, confirmation] = fieldIds.map((id) => field(id).value);
    this.#setDeleting(true);
    writeStatus(statusId, 'Deleting account.', 'warning');
    try {
      await QemClient.prepareForAccountDeletion();
      const reply = await this.#send({ currentPassword, confirmation: confirmation.trim() });
      if (reply.success !== true) return this.#refuse(reply.message);
      EventBus.emit('Account:Deleted');
      // At once: the cached ledger must not outlive the account.
      forgetUser();
      if (reply.accountDeletionPending) return this.#waitForOthers(reply.deletionReceiptToken ?? '', reply.message);
      writeStatus(statusId, reply.message || 'Account deleted.', 'success');
      await UiEvents.wait(farewellMs);
      await leaveWorkspace();
    } catch {
      this.#refuse();
    }
  }

  /** Asked again after a lost answer, the server knows nobody by that session if the account is gone. */
  async #send(request: BodyOf<'POST /account/delete'>): Promise<ReplyTo<'POST /account/delete'>> {
    for (let attempt = 1; ; attempt += 1) {
      try {
        const reply = await this.service.deleteAccount(request);
        if (!this.#isUnanswered || reply.message !== 'Unauthorized') return reply;
        // The lost answer would have taken the cookies.
        await this.service.delete({ hwid: await getDeviceId() }, 'logout').catch(() => {});
        return { success: true };
      } catch (failure) {
        this.#isUnanswered = true;
        if (attempt === mostAttempts) throw failure;
        await connectionBack();
      }
    }
  }

  #refuse(message = unavailable): void {
    this.#setDeleting(false);
    writeStatus(statusId, message, 'error');
    if (message.toLowerCase().includes('password')) UiElement.getId(fieldIds[0]).invalidInput().focus();
  }

  #waitForOthers(receipt: string, message = ''): void {
    this.#receipt = receipt;
    for (const id of fieldIds) field(id).value = '';
    Object.assign(button('settingsDeleteAccountSubmit'), { disabled: false, textContent: 'Check status' });
    Object.assign(button('settingsDeleteAccountCancel'), { disabled: false, textContent: 'Sign out' });
    writeStatus(statusId, message, 'warning');
  }

  async #askStatus(receipt: string): Promise<void> {
    const reply = await this.service.getAccountDeletionStatus(receipt).catch(() => null);
    if (reply) writeStatus(statusId, reply.message || 'Deletion status is temporarily unavailable.', 'warning');
    else writeStatus(statusId, 'Status is temporarily unavailable. Deletion will continue automatically.', 'error');
  }
}
