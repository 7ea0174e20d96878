import { EventBus } from '#core/eventBus';
import { getDeviceId, isOnline, readTrustState } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { getStored } from '#core/state/storage';
import type { PendingVerification } from './codes/pendingVerification';
import { handleLoginSuccess, removeTokenCaches, ResumeFlags, type AuthReply } from './signedIn';
import { wantsVerification } from './signIn';

interface SessionResume {
  success: boolean;
  shouldFallbackToTrustedResume: boolean;
  message: string;
}

/** What the sign-in pages do when the user has to step in. */
interface SignInPages {
  chooseFirstPage(): Promise<void>;
  showAuthScreen(): void;
  showAuthAlert(text: string): void;
  showEmailVerificationStep(reply: AuthReply, email?: string): void;
}

const storedUser = () => ({ username: getStored('username'), userId: getStored('userId') });

/** Who used this device before, as far as it can tell; null when nothing hints at anybody. */
async function knownUser() {
  const user = { ...storedUser(), hasTrustUser: (await readTrustState()).hasTrustUser };
  return user.username || user.userId || user.hasTrustUser ? user : null;
}

const wasSignedIn = () => ResumeFlags.isSet('settingsReload') || ResumeFlags.isSet('activeSession');

async function isNetworkThere(): Promise<boolean> {
  const status = document.body.dataset.network_status;
  return status === 'online' || (status !== 'offline' && (await isOnline({ trustNavigatorState: false })));
}

/** A server that is just being started again drops a request once; nobody should have to type a password for that. */
async function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  try {
    return await ask();
  } catch {
    return ask();
  }
}

/** Signs in without a password where it can: after a reload, or on a trusted device. */
export class AutomaticSignIn {
  private waitingForNetwork = false;
  private hasAutoLoginRun = false;

  constructor(
    private readonly service: LumetoService,
    private readonly pages: SignInPages,
    private readonly pending: PendingVerification,
  ) {
    EventBus.subscribe('Network:Restored', () => {
      if (this.waitingForNetwork) void this.autoLoginWhenOnline();
    });
  }

  /** Whoever this device doesn't know sees the sign-in page at once: only a sign-in by itself has to wait for the network. */
  async start(): Promise<void> {
    if (wasSignedIn() || (await knownUser())) return this.autoLoginWhenOnline();
    this.hasAutoLoginRun = true;
    this.pages.showAuthScreen();
    if (!(await isNetworkThere())) EventBus.emit('Network:Offline');
  }

  async autoLoginWhenOnline(): Promise<void> {
    if (this.hasAutoLoginRun) return;
    const online = await isNetworkThere();
    if (this.hasAutoLoginRun) return;
    if (!online) {
      this.waitingForNetwork = true;
      EventBus.emit('Network:Offline');
      return;
    }
    this.waitingForNetwork = false;
    this.hasAutoLoginRun = true;
    requestAnimationFrame(() => void this.autoLogin());
  }

  private async autoLogin(): Promise<void> {
    if (wasSignedIn()) return this.autoLoginAfterReload();
    if (!(await this.attemptTrustedDeviceResume())) this.failedAutoLogin('Auto sign-in was unsuccessful. Please log in again.');
  }

  private async autoLoginAfterReload(): Promise<void> {
    const session = await this.resumeCookieSession();
    if (session.success) return;
    if (session.shouldFallbackToTrustedResume && (await this.attemptTrustedDeviceResume())) return;
    await this.pages.chooseFirstPage();
    this.pages.showAuthScreen();
    this.pages.showAuthAlert(session.message);
  }

  private failedAutoLogin(message: string): void {
    this.pending.clear();
    removeTokenCaches();
    ResumeFlags.clear('settingsReload', 'activeSession');
    this.pages.showAuthScreen();
    this.pages.showAuthAlert(message);
  }

  private async resumeCookieSession(): Promise<SessionResume> {
    const failure = 'Unable to restore your session. Please try again.';
    try {
      const reply = await askTwice(() => this.service.getAccountStatus());
      if (reply.success) {
        this.pending.clear();
        const { username, userId } = storedUser();
        handleLoginSuccess({
          ...reply,
          username: reply.username || username || '',
          email: reply.email || getStored('email') || undefined,
          userId: reply.userId || userId || '',
        });
        return { success: true, shouldFallbackToTrustedResume: false, message: '' };
      }
      if (reply.message !== 'Unauthorized') return { success: false, shouldFallbackToTrustedResume: false, message: failure };
      removeTokenCaches();
      ResumeFlags.clear('activeSession');
      const message = 'Your session has expired. Please log in again.';
      return { success: false, shouldFallbackToTrustedResume: true, message };
    } catch {
      return { success: false, shouldFallbackToTrustedResume: false, message: failure };
    } finally {
      ResumeFlags.clear('settingsReload');
    }
  }

  /** True when the user has been taken to where they go on. */
  private async attemptTrustedDeviceResume(): Promise<boolean> {
    const user = await knownUser();
    if (!user) return false;
    const { username, userId, hasTrustUser } = user;
    try {
      const hwid = await getDeviceId();
      const request = hasTrustUser
        ? { hwid, isTrustedCookieResume: true as const }
        : { hwid, ...(username && { username }), ...(userId && { userId }) };
      const reply = await askTwice(() => this.service.sendAuthRender(request));
      this.pending.clear();
      if (reply.success) {
        handleLoginSuccess(reply);
        return true;
      }
      if (wantsVerification(reply)) {
        this.pending.set({ ...request, email: reply.email });
        this.pages.showAuthScreen();
        this.pages.showEmailVerificationStep(reply);
        return true;
      }
    } catch {
      this.pending.clear();
    }
    return false;
  }
}
