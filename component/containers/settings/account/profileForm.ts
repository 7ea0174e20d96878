import { UiElement } from '#core/elements/element';
import type { LumetoService } from '#core/service/lumetoService';
import { getStored, tryStored } from '#core/state/storage';
import { emailRegex, passwordRegex, usernameRegex } from '#domain/credentials';
import { accountFieldIds, inputOf, markFields, normaliseAddress, passwordFields, typedIn, type AccountField } from './accountFields';
import { AccountStatus } from './accountStatus';
import { isDuplicateAddress, showDuplicateAddress } from './duplicateAddress';
import { unverified, type EmailVerification } from './emailVerification';

interface Profile {
  username: string;
  email: string;
}

const unavailable = 'Unable to update your account right now. Please try again.';

/** Name, address and password, which the server keeps apart from the settings. */
export class ProfileForm {
  #profile: Profile = { username: '', email: '' };

  constructor(
    private readonly service: LumetoService,
    private readonly verification: EmailVerification,
  ) {}

  onInit(): void {
    UiElement.getId(accountFieldIds.username).setInputBehaviour('username');
    UiElement.getId(accountFieldIds.email).setInputBehaviour('email');
  }

  get hasChanges(): boolean {
    const { username, email } = this.#profile;
    return typedIn('username') !== username || typedIn('email') !== email || passwordFields.some((field) => typedIn(field) !== '');
  }

  /** Shows at once what this computer remembers, then what the server has; what is typed meanwhile stays. */
  async load(): Promise<void> {
    if (!this.#profile.email) this.#take({ username: getStored('username') ?? '', email: getStored('email') ?? '' });
    const reply = await this.service.getAccountProfile().catch(() => null);
    if (reply?.success === true)
      this.#take({ username: reply.username || this.#profile.username, email: reply.email || this.#profile.email });
  }

  /** Puts back what was saved last. */
  reset(): void {
    inputOf('username').value = this.#profile.username;
    inputOf('email').value = this.#profile.email;
    for (const field of passwordFields) inputOf(field).value = '';
    this.verification.forget();
  }

  /** False after the first problem, which is then on the screen. */
  check(): boolean {
    AccountStatus.clear();
    const problem = this.#findProblem();
    if (!problem) return true;
    const [message, ...fields] = problem;
    markFields(...fields);
    AccountStatus.show(message);
    return false;
  }

  async save(): Promise<boolean> {
    const sent = {
      username: typedIn('username').trim(),
      email: typedIn('email').trim(),
      currentPassword: typedIn('currentPassword'),
      newPassword: typedIn('newPassword'),
    };
    const reply = await this.service.updateAccountProfile({ ...sent, before: this.#profile }).catch(() => null);
    if (reply?.success !== true) {
      this.#refuse(reply?.message);
      // Without an answer it may have been saved all the same.
      if (!reply) await this.load();
      return false;
    }
    this.#profile = { username: reply.username || sent.username, email: reply.email || sent.email };
    this.#remember();
    this.reset();
    return true;
  }

  #refuse(message = unavailable): void {
    const text = message.toLowerCase();
    const marks: [AccountField, string][] = [
      ['currentPassword', 'current password'],
      ['email', 'email'],
      ['username', 'name'],
    ];
    const fields = marks.filter(([, word]) => text.includes(word)).map(([field]) => field);
    if (fields.length > 0) markFields(...fields);
    if (message === unverified) this.verification.forget();
    if (isDuplicateAddress(message)) showDuplicateAddress();
    else AccountStatus.show(message);
  }

  #take({ username, email }: Profile): void {
    const shown = this.#profile;
    this.#profile = { username, email };
    for (const field of ['username', 'email'] as const) if (typedIn(field) === shown[field]) inputOf(field).value = this.#profile[field];
    this.#remember();
    this.verification.followProfile(email);
  }

  #remember(): void {
    for (const [key, value] of Object.entries(this.#profile)) if (value) tryStored(key, value);
  }

  #findProblem(): [message: string, ...fields: AccountField[]] | null {
    const [username, email] = [typedIn('username').trim(), typedIn('email').trim()];
    const [current, next, repeated] = passwordFields.map(typedIn);
    const missing = (fields: readonly AccountField[]) => fields.filter((field) => !typedIn(field).trim());
    const changesAddress = normaliseAddress(email) !== normaliseAddress(this.#profile.email);

    if (!username || !email) return ['Name and email are required before saving account changes.', ...missing(['username', 'email'])];
    if (!usernameRegex.test(username))
      return ['Name must be 3-30 characters and can only use letters, numbers, underscores, or hyphens.', 'username'];
    if (!emailRegex.test(email)) return ['Enter a valid email address.', 'email'];
    if (this.verification.isPending) return [unverified, 'email'];
    if (!changesAddress && !current && !next && !repeated) return null;
    if (!current) return ['Enter your current password to change your email or password.', 'currentPassword'];
    if (!next && !repeated && changesAddress) return null;
    if (!next || !repeated)
      return ['Complete the new password and confirmation fields before saving.', ...missing(['newPassword', 'confirmPassword'])];
    if (!passwordRegex.test(next))
      return ['Password must be at least 8 characters and include one uppercase letter and one number.', 'newPassword'];
    if (next !== repeated) return ['New password and confirmation must match.', 'newPassword', 'confirmPassword'];
    if (next === current) return ['Choose a new password that is different from your current password.', 'newPassword'];
    return null;
  }
}
