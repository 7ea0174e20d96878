import { getDeviceId } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { emailRegex, passwordRegex, usernameRegex } from '#domain/credentials';
import type { AuthAlert } from './authAlert';
import { fill, isTicked, trimmed, typed } from './authFields';
import { messages } from './authMessages';
import type { PendingVerification } from './codes/pendingVerification';
import { handleLoginSuccess, type AuthReply } from './signedIn';

interface Issue {
  text: string;
  fields: string[];
}

interface Entries {
  username: string;
  email: string;
  password: string;
  agrees: boolean;
}

function missingEntries({ username, email, password, agrees }: Entries): Issue | null {
  const missing = [
    { given: username, field: 'newUsername', text: 'Enter a username.' },
    { given: email, field: 'newEmail', text: 'Enter your email address.' },
    { given: password, field: 'newPassword', text: 'Enter a password.' },
    { given: agrees, field: 'termsAgreement', text: 'Agree to the terms to create an account.' },
  ].filter(({ given }) => !given);
  if (!missing.length) return null;
  const text = missing.length > 1 ? 'Complete all signup fields and agree to the terms.' : missing[0].text;
  return { text, fields: missing.map(({ field }) => field) };
}

/** What keeps the entries from being accepted: by our own rules, or by the server's refusal. */
export function findSignupIssue(entries: Entries, refusal?: AuthReply): Issue | null {
  const missing = missingEntries(entries);
  if (missing) return missing;
  const code = String(refusal?.code ?? '');
  if (!usernameRegex.test(entries.username)) {
    const text = 'Name must be 3-30 characters and can only include letters, numbers, underscores, or hyphens.';
    return { text, fields: ['newUsername'] };
  }
  if (!passwordRegex.test(entries.password) || code === '2') return { text: messages.weakPassword, fields: ['newPassword'] };
  if (!emailRegex.test(entries.email) || code === '1') return { text: messages.invalidEmail, fields: ['newEmail'] };
  if (code === '3') return { text: refusal?.message || 'That email address is already in use.', fields: ['newEmail'] };
  if (code === '4') return { text: refusal?.message || 'That username is already in use.', fields: ['newUsername'] };
  return refusal?.message && refusal.message !== 'Error' ? { text: refusal.message, fields: [] } : null;
}

export class SignUp {
  constructor(
    private readonly service: LumetoService,
    private readonly alert: AuthAlert,
    private readonly pending: PendingVerification,
    private readonly showEmailVerificationStep: (reply: AuthReply, email: string) => void,
  ) {}

  async signup(): Promise<void> {
    if (this.hasSignupInputError()) return;
    const { username, email, password } = this.entries();
    try {
      const hwid = await getDeviceId();
      const reply = await this.service.sendCreate({ username, password, email, hwid });
      this.pending.clear();
      if (!reply.success) {
        if (!this.hasSignupInputError(reply)) this.showFailure();
        return;
      }
      if (!reply.requiresEmailVerification) return handleLoginSuccess(reply);
      this.pending.set({ email, password, hwid });
      fill('newPassword', '');
      this.showEmailVerificationStep(reply, email);
    } catch {
      this.pending.clear();
      this.showFailure();
    }
  }

  private hasSignupInputError(refusal?: AuthReply): boolean {
    const issue = findSignupIssue(this.entries(), refusal);
    if (issue) this.alert.showAuthIssue(issue.text, issue.fields);
    return issue !== null;
  }

  private entries(): Entries {
    return {
      username: trimmed('newUsername'),
      email: trimmed('newEmail'),
      password: typed('newPassword'),
      agrees: isTicked('termsAgreement'),
    };
  }

  private showFailure(): void {
    this.alert.showAuthIssue('Unable to create your account right now. Please try again.');
  }
}
