import { keepFocus } from '#core/elements/keepFocus';
import type { LumetoService } from '#core/service/lumetoService';
import { emailRegex } from '#domain/credentials';
import { inputOf, markFields, normaliseAddress } from './accountFields';
import { AccountStatus, leadToSave } from './accountStatus';
import { CodeDialog } from './codeDialog';
import { isDuplicateAddress, showDuplicateAddress } from './duplicateAddress';

const verified = 'Email verified. Save settings to apply it.';
const notSent = 'Unable to send a verification code right now. Please try again.';
/** The server says so too, when a proof has run out before it was saved. */
export const unverified = 'Verify this email address before saving account changes.';
const usualHint = 'The email address used for sign-in.';

/** A new address has to be proven before it can be saved. */
export class EmailVerification {
  #present = '';
  #verified = '';
  #isRequesting = false;
  readonly #dialog: CodeDialog;

  /** `onChange` hears when Save may have become possible. */
  constructor(
    private readonly service: LumetoService,
    private readonly onChange: () => void,
  ) {
    this.#dialog = new CodeDialog(service, (address) => this.#accept(address));
  }

  get #typed(): string {
    return normaliseAddress(inputOf('email').value);
  }

  /** The field holds an address that can't be saved yet, or none at all. */
  get isPending(): boolean {
    return this.#typed !== this.#present && (this.#typed === '' || this.#typed !== this.#verified);
  }

  onInit(): void {
    this.#dialog.onInit();
    document.getElementById('settingsAccountVerifyEmail')!.addEventListener('click', () => this.#request());
    inputOf('email').addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || !this.isPending) return;
      event.preventDefault();
      void this.#request();
    });
    inputOf('email').addEventListener('input', () => {
      AccountStatus.clear();
      this.render();
    });
  }

  followProfile(email: string): void {
    this.#present = normaliseAddress(email);
    this.render();
  }

  forget(): void {
    this.#verified = '';
    this.#dialog.close();
    this.render();
  }

  /** False while a code is being checked. */
  close(): boolean {
    return this.#dialog.close();
  }

  render(): void {
    const button = document.getElementById('settingsAccountVerifyEmail') as HTMLButtonElement;
    const [status, text] = this.#state();
    button.dataset.status = status;
    button.textContent = text;
    button.disabled = status !== 'ready';
    document.getElementById('settingsAccountEmailHint')!.textContent = this.#hint();
    this.onChange();
  }

  #state(): [status: string, text: string] {
    if (this.#typed === this.#present || !emailRegex.test(this.#typed)) return ['idle', 'Verify'];
    if (this.#typed === this.#verified) return ['success', 'Verified'];
    return this.#isRequesting ? ['pending', 'Sending'] : ['ready', 'Verify'];
  }

  /** Without a word about it nobody would find out why Save has gone. */
  #hint(): string {
    if (!this.isPending) return usualHint;
    return emailRegex.test(this.#typed)
      ? 'Verify this address, then you can save all your changes.'
      : 'Enter your whole email address, then you can save your changes.';
  }

  async #request(): Promise<void> {
    const address = this.#typed;
    if (this.#isRequesting || address === this.#verified) return;
    if (!emailRegex.test(address)) {
      markFields('email');
      return AccountStatus.show(address ? 'Enter a valid email address.' : 'Enter the email address you want to verify.');
    }
    const reply = await keepFocus(async () => {
      this.#isRequesting = true;
      this.render();
      AccountStatus.clear();
      const answer = await this.service.requestAccountEmailVerification({ email: address }).catch(() => null);
      this.#isRequesting = false;
      this.render();
      return answer;
    });
    // Another address stands there by now, or the panel is closed.
    if (this.#typed !== address) return;
    // Whoever closed the dialog still has the code from before.
    if (reply?.code === 'CODE_SENT') return this.#dialog.open(address, reply.message);
    if (reply?.success !== true) return this.#refuse(reply?.message);
    const proven = normaliseAddress(reply.email || address);
    if (reply.emailVerified !== true || reply.requiresEmailVerification === true) return this.#dialog.open(proven, reply.message);
    this.#accept(proven);
    AccountStatus.show(reply.message || verified, 'success');
    leadToSave();
  }

  #refuse(message = notSent): void {
    if (isDuplicateAddress(message)) return showDuplicateAddress();
    markFields('email');
    AccountStatus.show(message);
  }

  #accept(address: string): void {
    this.#verified = address;
    const control = inputOf('email').closest('.accountEmailControl')!;
    control.classList.add('is-success');
    setTimeout(() => control.classList.remove('is-success'), 900);
    this.render();
  }
}
