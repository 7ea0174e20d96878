import { EventBus } from '#core/eventBus';
import { getDeviceId, isOnline, readTrustState } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { getStored } from '#core/state/storage';
import type { PendingVerification } from './codes/pendingVerification';
import { handleLoginSuccess, removeTokenCaches, ResumeFlags, type AuthReply } from './signedIn';
import { wantsVerification } from './signIn';
import { clearUser } from './signOut';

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

/** Only the cookies of a trusted device sign in without a password, so without them there is nothing to try. */
const isTrustedDevice = async () => (await readTrustState()).hasTrustUser;

const wasSignedIn = () => ResumeFlags.isSet('settingsReload') || ResumeFlags.isSet('activeSession');

const deletedElsewhere = 'This account was deleted on another device, and nothing of it is left on this one.';
const unsuccessful = 'Auto sign-in was unsuccessful. Please log in again.';
const notRestored = 'Unable to restore your session. Please try again.';
const lookAgainMs = 5000;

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

/** The ledger that this device still holds goes with the account. */
function isDeleted({ code }: AuthReply): boolean {
  if (code === 'ACCOUNT_DELETED') clearUser();
  return code === 'ACCOUNT_DELETED';
}

/** Signs in without a password where it can: after a reload, or on a trusted device. */
export class AutomaticSignIn {
  private waitingForNetwork = false;
  private hasAutoLoginRun = false;
  private isToldWhy = false;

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
    if (wasSignedIn() || (await isTrustedDevice())) return this.autoLoginWhenOnline();
    this.hasAutoLoginRun = true;
    this.pages.showAuthScreen();
    if (!(await isNetworkThere())) EventBus.emit('Network:Offline');
  }

  async autoLoginWhenOnline(): Promise<void> {
    if (this.hasAutoLoginRun) return;
    const online = await isNetworkThere();
    if (this.hasAutoLoginRun) return;
    if (!online) return this.waitForNetwork();
    this.waitingForNetwork = false;
    this.hasAutoLoginRun = true;
    requestAnimationFrame(() => void this.autoLogin());
  }

  private waitForNetwork(): void {
    if (!this.waitingForNetwork) EventBus.emit('Network:Offline');
    this.waitingForNetwork = true;
    this.hasAutoLoginRun = false;
    // It may be back before anybody has noticed that it was away; then there is no news of it.
    window.setTimeout(() => this.waitingForNetwork && void this.autoLoginWhenOnline(), lookAgainMs);
  }

  /** The server can't let anybody in just now, on a full disk for example. Whoever mends that needn't do anything here. */
  private tryAgainAfter(reason: string): void {
    if (!this.isToldWhy) this.pages.showAuthScreen();
    this.isToldWhy = true;
    this.pages.showAuthAlert(reason);
    window.setTimeout(() => document.body.classList.contains('inWorkspace') || void this.autoLogin(), lookAgainMs);
  }

  private async autoLogin(): Promise<void> {
    try {
      if (wasSignedIn()) return await this.autoLoginAfterReload();
      const issue = await this.attemptTrustedDeviceResume();
      if (issue !== null) this.failedAutoLogin(issue);
    } catch {
      // Nobody has to type a password because the network or the server was away for a while.
      if (!(await isOnline({ trustNavigatorState: false }))) return this.waitForNetwork();
      if (wasSignedIn()) await this.askForPassword(notRestored);
      else this.failedAutoLogin(unsuccessful);
    }
  }

  private async autoLoginAfterReload(): Promise<void> {
    const session = await this.resumeCookieSession();
    if (session.success) return;
    if (session.shouldFallbackToTrustedResume && (await this.attemptTrustedDeviceResume()) === null) return;
    await this.askForPassword(session.message);
  }

  private async askForPassword(reason: string): Promise<void> {
    await this.pages.chooseFirstPage();
    this.pages.showAuthScreen();
    this.pages.showAuthAlert(reason);
  }

  private failedAutoLogin(message: string): void {
    this.pending.clear();
    removeTokenCaches();
    ResumeFlags.clear('settingsReload', 'activeSession');
    this.pages.showAuthScreen();
    this.pages.showAuthAlert(message);
  }

  private async resumeCookieSession(): Promise<SessionResume> {
    const reply = await askTwice(() => this.service.getAccountStatus());
    ResumeFlags.clear('settingsReload');
    if (reply.success) {
      this.pending.clear();
      handleLoginSuccess({
        ...reply,
        username: reply.username || getStored('username') || '',
        email: reply.email || getStored('email') || undefined,
        userId: reply.userId || getStored('userId') || '',
      });
      return { success: true, shouldFallbackToTrustedResume: false, message: '' };
    }
    if (isDeleted(reply)) return { success: false, shouldFallbackToTrustedResume: false, message: deletedElsewhere };
    if (reply.message !== 'Unauthorized') return { success: false, shouldFallbackToTrustedResume: false, message: notRestored };
    removeTokenCaches();
    ResumeFlags.clear('activeSession');
    return { success: false, shouldFallbackToTrustedResume: true, message: 'Your session has expired. Please log in again.' };
  }

  /** Null when the user has been taken to where they go on, else what to tell them; nothing when this device isn't trusted. */
  private async attemptTrustedDeviceResume(): Promise<string | null> {
    if (!(await isTrustedDevice())) return '';
    const hwid = await getDeviceId();
    const reply = await askTwice(() => this.service.sendAuthRender({ hwid, isTrustedCookieResume: true }));
    this.pending.clear();
    if (reply.success) {
      handleLoginSuccess(reply);
      return null;
    }
    if (wantsVerification(reply)) {
      this.pending.set({ hwid, email: reply.email });
      this.pages.showAuthScreen();
      this.pages.showEmailVerificationStep(reply);
      return null;
    }
    if (isDeleted(reply)) return deletedElsewhere;
    if (reply.code !== 'SERVER_TROUBLE') return unsuccessful;
    this.tryAgainAfter(reply.message ?? unsuccessful);
    return null;
  }
}
