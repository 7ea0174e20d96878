import { write } from '#core/elements/write';
import type { LumetoService } from '#core/service/lumetoService';
import { getStored, tryStored } from '#core/state/storage';
import { emailRegex, passwordRegex } from '#domain/credentials';
import type { AuthAlert } from '../authAlert';
import { fill, focusSoon, trimmed, typed } from '../authFields';
import { messages } from '../authMessages';
import type { AuthPages } from '../authPages';
import type { AuthReply } from '../signedIn';
import type { CodeStep } from './codeStep';
import type { PendingVerification } from './pendingVerification';

/** A code by mail, then a new password. */
export class PasswordReset {
  private pendingPasswordReset: { email: string; code: string } | null = null;

  constructor(
    private readonly service: LumetoService,
    private readonly alert: AuthAlert,
    private readonly pages: AuthPages,
    private readonly step: CodeStep,
    private readonly pendingVerification: PendingVerification,
  ) {}

  async requestPasswordReset(address?: string): Promise<void> {
    const email = (address ?? trimmed('forgotEmail')).trim();
    if (!emailRegex.test(email)) return this.alert.showAuthIssue(messages.invalidEmail, ['forgotEmail']);
    const failure = 'Unable to send a reset code right now. Please try again.';
    const { current } = this.pages;
    try {
      const reply = await this.service.requestPasswordReset({ email });
      // Mail takes its time, and whoever remembers the password meanwhile is left to type it.
      if (this.pages.current !== current) return;
      // Whoever went back to look at the address still has the code from before.
      const hasCode = reply.code === 'CODE_SENT' && address === undefined;
      if (!reply.success && !hasCode) return this.alert.showAuthIssue(reply.message || failure);
      fill('userEmail', email);
      this.showPasswordResetCodeStep(reply as AuthReply, email);
    } catch {
      this.alert.showAuthIssue(failure);
    }
  }

  async verifyPasswordResetCode(): Promise<void> {
    const email = this.address;
    if (!email) return this.askForAddress();
    const code = this.step.readCode('reset');
    if (!code) return;
    try {
      const reply = await this.service.verifyPasswordResetCode({ email, code });
      if (this.pages.current !== 'verify') return;
      if (!reply.success) return this.step.refuse(reply.message || 'Unable to verify that reset code. Please try again.');
      this.pendingPasswordReset = { email, code };
      this.step.inputs.clear();
      write('resetPasswordEmail', `Updating password for ${email}`);
      fill('resetPasswordInput', '');
      this.pages.toggleUserForm('resetPassword');
      focusSoon('resetPasswordInput');
    } catch {
      this.alert.showAuthIssue('Unable to verify that reset code right now. Please try again.');
    }
  }

  async completePasswordReset(): Promise<void> {
    if (!this.pendingPasswordReset) {
      this.pages.toggleUserForm('forgot');
      return this.alert.showAuthIssue('Request a reset code before updating your password.', ['forgotEmail']);
    }
    const password = typed('resetPasswordInput');
    if (!passwordRegex.test(password)) return this.alert.showAuthIssue(messages.weakPassword, ['resetPasswordInput']);

    const { email, code } = this.pendingPasswordReset;
    const failure = 'Unable to update your password right now. Please try again.';
    try {
      const reply = await this.service.resetPassword({ email, code, password });
      if (!reply.success) return this.alert.showAuthIssue(reply.message || failure);
      this.forget();
      this.step.close();
      fill('userEmail', email);
      fill('userPassword', '');
      this.pages.toggleUserForm('login');
      this.alert.showAuthAlert(reply.message || 'Your password has been updated. Sign in with your new password.');
      focusSoon('userPassword');
    } catch {
      this.alert.showAuthIssue(failure);
    }
  }

  async resend(): Promise<void> {
    if (this.address) return this.requestPasswordReset(this.address);
    this.alert.showAuthIssue(messages.missingAddress);
  }

  private get address(): string {
    return this.step.codeStepState.email || getStored('email') || trimmed('forgotEmail') || trimmed('userEmail');
  }

  private showPasswordResetCodeStep(reply: AuthReply, address: string): void {
    this.pendingVerification.clear();
    const email = reply.email || address;
    tryStored('email', email);
    this.forget();
    fill('forgotEmail', '');
    this.step.open(
      { flow: 'password-reset', email, isCodeMailed: reply.isCodeMailed },
      {
        title: 'Enter Reset Code.',
        message: reply.message || 'Enter the 5-digit reset code we sent to your email.',
        back: 'Back To Email',
      },
    );
  }

  private forget(): void {
    this.pendingPasswordReset = null;
    fill('resetPasswordInput', '');
    write('resetPasswordEmail', '');
  }

  private askForAddress(): void {
    this.pages.toggleUserForm('forgot');
    this.alert.showAuthIssue(messages.missingAddress, ['forgotEmail']);
  }
}
