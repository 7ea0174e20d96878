import type { LumetoService } from '#core/service/lumetoService';
import { getStored, tryStored } from '#core/state/storage';
import type { AuthAlert } from '../authAlert';
import { fill, focusSoon, trimmed } from '../authFields';
import { messages } from '../authMessages';
import type { AuthPages } from '../authPages';
import { handleLoginSuccess, removeTokenCaches, type AuthReply } from '../signedIn';
import type { CodeStep } from './codeStep';
import { rebuildSignInRequest, type PendingVerification } from './pendingVerification';

/** Proves the address with a code, then signs in with what the user had entered before. */
export class EmailVerification {
  constructor(
    private readonly service: LumetoService,
    private readonly alert: AuthAlert,
    private readonly pages: AuthPages,
    private readonly step: CodeStep,
    private readonly pending: PendingVerification,
  ) {}

  showEmailVerificationStep(reply: AuthReply, address = ''): void {
    removeTokenCaches();
    const email = reply.email || address || getStored('email') || trimmed('userEmail') || trimmed('newEmail');
    tryStored('email', email);
    fill('userEmail', email);
    fill('userPassword', '');
    const message = reply.message || 'Verify your email address before signing in with the 5-digit code from your email.';
    this.openStep(email, message, reply.isCodeMailed);
  }

  async verifyEmailCode(): Promise<void> {
    const email = this.address;
    if (!email) return this.askForAddress();
    const code = this.step.readCode('verification');
    if (!code) return;
    try {
      const reply = await this.service.verifyEmailCode({ email, code });
      if (!reply.success) return this.step.refuse(reply.message || 'Unable to verify that code. Please try again.');
      this.step.close();
      await this.loginAfterEmailVerification(email, reply);
    } catch {
      this.alert.showAuthIssue('Unable to verify that code right now. Please try again.');
    }
  }

  async resendVerificationCode(): Promise<void> {
    const email = this.address;
    if (!email) return this.alert.showAuthIssue(messages.missingAddress);
    const failure = 'Unable to send a new verification code right now.';
    try {
      const reply = await this.service.resendVerificationCode({ email });
      if (this.pages.current !== 'verify') return;
      if (!reply.success) return this.alert.showAuthIssue(reply.message || failure);
      if (reply.emailVerified) {
        this.step.close();
        const message = reply.message || 'This email address is already verified. Sign in to continue.';
        return await this.loginAfterEmailVerification(email, { ...reply, message } as AuthReply);
      }
      const message = reply.message || 'We sent a fresh 5-digit verification code to your email.';
      this.openStep(String(reply.email || email), message, reply.isCodeMailed);
      this.alert.showAuthAlert(message);
    } catch {
      this.alert.showAuthIssue(failure);
    }
  }

  private get address(): string {
    return this.step.codeStepState.email || getStored('email') || trimmed('userEmail');
  }

  private openStep(email: string, message: string, isCodeMailed?: false): void {
    this.step.open({ flow: 'email-verification', email, isCodeMailed }, { title: 'Enter Verification Code.', message, submit: 'Verify' });
  }

  private askForAddress(): void {
    this.pages.toggleUserForm('login');
    this.alert.showAuthIssue(messages.missingAddress, ['userEmail']);
  }

  private async loginAfterEmailVerification(email: string, { message }: AuthReply): Promise<void> {
    const record = this.pending.consumePendingEmailVerificationAuth(email);
    fill('userEmail', email);
    if (!record) return this.askForPassword(message || 'Your email has been verified. Sign in to continue.');
    const failure = 'Your email was verified, but automatic sign-in did not complete. Enter your password to continue.';
    try {
      const reply = await this.service.sendAuthRender(rebuildSignInRequest(record, email));
      if (reply.success) handleLoginSuccess(reply);
      else this.askForPassword(failure);
    } catch {
      this.askForPassword(failure);
    }
  }

  private askForPassword(notice: string): void {
    this.pages.toggleUserForm('login');
    this.alert.showAuthAlert(notice);
    focusSoon('userPassword');
  }
}
