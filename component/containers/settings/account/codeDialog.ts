import { CodeInputs } from '#containers/auth/codes/codeInputs';
import { Modal } from '#containers/shared-ui/modal';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import type { LumetoService } from '#core/service/lumetoService';
import { AccountStatus, leadToSave, writeStatus } from './accountStatus';
import { isDuplicateAddress, showDuplicateAddress } from './duplicateAddress';

const statusId = 'settingsEmailVerificationStatus';
const successPauseMs = 850;
const verified = 'Email verified. Save settings to apply it.';
const digitIds = [0, 1, 2, 3, 4].map((position) => `settingsEmailVerificationDigit${position}`);

/** Asks for the code that was sent to a new address, and checks it as soon as it is complete. */
export class CodeDialog {
  #address = '';
  #isVerifying = false;
  readonly #code = new CodeInputs(digitIds, () => this.#followDigits());
  readonly #modal = new Modal({
    id: 'settingsEmailVerificationPopup',
    closeButtonId: 'settingsEmailVerificationCancel',
    fadeMs: 120,
    onDismiss: () => this.close(),
  });

  constructor(
    private readonly service: LumetoService,
    private readonly onVerified: (address: string) => void,
  ) {}

  onInit(): void {
    this.#code.attachListeners();
    UiElement.onEvent('settingsEmailVerificationForm', 'submit', 'Settings:verifyCode', (event) => {
      event.preventDefault();
      void this.#verify();
    });
  }

  open(address: string, message?: string): void {
    this.#address = address;
    this.#code.clear();
    this.#setSuccess(false);
    writeStatus(statusId, message || 'Enter the 5-digit verification code from your email.');
    UiElement.getId('settingsEmailVerificationTarget').text(`Code sent to ${address}`);
    this.#syncSubmit();
    this.#modal.open();
    this.#code.focusFirst();
  }

  /** False while a code is being checked, when it stays open. */
  close(): boolean {
    if (this.#isVerifying) return false;
    this.#address = '';
    this.#code.clear();
    this.#modal.close();
    return true;
  }

  #followDigits(): void {
    this.#syncSubmit();
    if (this.#code.isComplete) void this.#verify();
  }

  #syncSubmit(): void {
    const button = document.getElementById('settingsEmailVerificationSubmit') as HTMLButtonElement;
    button.disabled = this.#isVerifying || !this.#code.isComplete;
    button.textContent = this.#isVerifying ? 'Checking' : 'Verify';
  }

  #setSuccess(isSuccess: boolean): void {
    document.getElementById('settingsEmailVerificationForm')!.classList.toggle('is-success', isSuccess);
  }

  async #verify(): Promise<void> {
    if (this.#isVerifying || !this.#address) return;
    if (!this.#code.isComplete) {
      writeStatus(statusId, 'Enter the full 5-digit verification code.', 'error');
      return this.#code.focusFirstEmpty();
    }
    this.#setVerifying(true);
    writeStatus(statusId, 'Checking code.');
    const email = this.#address;
    const reply = await this.service.verifyAccountEmailCode({ email, code: this.#code.code }).catch(() => null);
    if (reply?.success === true) return this.#finish(reply.email || email, reply.message);
    this.#setVerifying(false);
    if (reply) this.#refuse(reply.message);
    else writeStatus(statusId, 'Unable to verify that code right now. Please try again.', 'error');
  }

  #refuse(message = 'Unable to verify that code. Please try again.'): void {
    this.#code.clear();
    this.#syncSubmit();
    writeStatus(statusId, isDuplicateAddress(message) ? '' : message, 'error');
    if (isDuplicateAddress(message)) showDuplicateAddress();
    this.#code.focusFirst();
  }

  /** The dialog stays for a moment, so that the success can be seen. */
  async #finish(address: string, message = verified): Promise<void> {
    this.onVerified(address.trim().toLowerCase());
    this.#setSuccess(true);
    writeStatus(statusId, message, 'success');
    await UiEvents.wait(successPauseMs);
    this.#setVerifying(false);
    this.close();
    AccountStatus.show(verified, 'success');
    leadToSave();
  }

  #setVerifying(isVerifying: boolean): void {
    this.#isVerifying = isVerifying;
    this.#syncSubmit();
  }
}
