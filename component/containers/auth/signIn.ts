import { getDeviceId } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { emailRegex } from '#domain/credentials';
import type { AuthAlert } from './authAlert';
import { isTicked, trimmed, typed } from './authFields';
import { messages } from './authMessages';
import type { PendingVerification } from './codes/pendingVerification';
import { handleLoginSuccess, type AuthReply } from './signedIn';

export function wantsVerification(reply: AuthReply): boolean {
  return reply.code === 'EMAIL_NOT_VERIFIED' || Boolean(reply.requiresEmailVerification);
}

export class SignIn {
  constructor(
    private readonly service: LumetoService,
    private readonly alert: AuthAlert,
    private readonly pending: PendingVerification,
    private readonly showEmailVerificationStep: (reply: AuthReply, email: string) => void,
  ) {}

  async login(): Promise<void> {
    const email = trimmed('userEmail');
    const password = typed('userPassword');
    if (!email || !password) return this.alert.showAuthIssue('Enter your email and password.', ['userEmail', 'userPassword']);
    if (!emailRegex.test(email)) return this.alert.showAuthIssue(messages.invalidEmail, ['userEmail']);

    const request = { email, password, isTrustedDevice: isTicked('rememberMe') };
    try {
      const hwid = await getDeviceId();
      const reply = await this.service.sendAuthRender({ ...request, hwid });
      this.pending.clear();
      if (reply.success) return handleLoginSuccess(reply);
      if (wantsVerification(reply)) {
        this.pending.set({ ...request, hwid });
        return this.showEmailVerificationStep(reply, email);
      }
      const isPlain = !reply.message || reply.message === 'Access denied';
      this.alert.showAuthIssue(isPlain ? 'Incorrect email or password.' : reply.message!, ['userEmail', 'userPassword']);
    } catch {
      this.pending.clear();
      this.alert.showAuthIssue('Unable to sign in right now. Please try again.');
    }
  }
}
