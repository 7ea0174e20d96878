import { offerClosing } from '#containers/shared-ui/closeButton';
import { Calendar } from '#core/constants';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { openExternalLink, stateFlag } from '#core/hostBridge';
import { Maker } from '#core/maker';
import { titleCase } from '#core/markup';
import { pause, reducedMotion } from '#core/motion/motion';
import { LumetoService } from '#core/service/lumetoService';
import { changesDone, isChanging } from '#core/state/fresh';
import { getStored } from '#core/state/storage';
import { RESOURCE_NAMES } from '#domain/resources';
import { AuthAlert } from './authAlert';
import { fill, typed } from './authFields';
import { AuthPages, requestLoginWindow, switchPages, type AuthPage } from './authPages';
import { AutomaticSignIn } from './automaticSignIn';
import { CodeStep } from './codes/codeStep';
import { EmailVerification } from './codes/emailVerification';
import { PasswordReset } from './codes/passwordReset';
import { PendingVerification } from './codes/pendingVerification';
import { PasswordAutoFill } from './passwordAutoFill';
import type { AuthReply } from './signedIn';
import { SignIn } from './signIn';
import { signOut } from './signOut';
import { SignUp } from './signUp';
import { WaitingScreen } from './waitingScreen';

const eyes = { toggleViewPass: 'userPassword', toggleViewPassSignup: 'newPassword', toggleViewResetPass: 'resetPasswordInput' };

function greeting(): string {
  const part = Calendar.HOUR < 12 ? 'morning' : Calendar.HOUR < 18 ? 'afternoon' : 'evening';
  const username = getStored('username');
  return `Good ${part}${username ? `, ${titleCase(username)}` : ''}.`;
}

/** What a signed-out user sees: sign-in, sign-up, and the way back to a lost account. */
export class Auth extends Container {
  static override readonly containerId = 'Auth';

  private readonly service = new LumetoService();
  private readonly alert = new AuthAlert();
  private readonly autoFill = new PasswordAutoFill(this.alert);
  private readonly pending = new PendingVerification();
  private readonly pages = new AuthPages(() => {
    this.autoFill.outdate();
    this.autoFill.hidePasswordAutoFill();
    this.alert.close();
  });

  private readonly codeStep = new CodeStep(this.pages, this.alert);
  private readonly verification = new EmailVerification(this.service, this.alert, this.pages, this.codeStep, this.pending);
  private readonly reset = new PasswordReset(this.service, this.alert, this.pages, this.codeStep, this.pending);
  private readonly showEmailVerificationStep = (reply: AuthReply, email?: string) =>
    this.verification.showEmailVerificationStep(reply, email);

  private readonly signIn = new SignIn(this.service, this.alert, this.pending, this.showEmailVerificationStep);
  private readonly signUp = new SignUp(this.service, this.alert, this.pending, this.showEmailVerificationStep);
  private readonly automatic = new AutomaticSignIn(
    this.service,
    {
      chooseFirstPage: () => this.isNewUser(),
      showAuthScreen: () => this.showAuthScreen(),
      showAuthAlert: (text) => this.alert.showAuthAlert(text),
      showEmailVerificationStep: this.showEmailVerificationStep,
    },
    this.pending,
  );

  private readonly waiting: WaitingScreen;
  private lastEntry: Promise<void> = Promise.resolve();
  private isSignedIn = false;

  constructor(private readonly host: HTMLElement) {
    super(host);
    this.waiting = new WaitingScreen(host);
  }

  override async onInit(): Promise<void> {
    await this.isNewUser({ resize: false });
    this.attachListeners();
    void this.autoFill.setupPasswordAutoFill();
    void offerClosing(this.host);
  }

  override afterInit(): void {
    this.waiting.showSoon();
    const stop = EventBus.subscribe('Login:Success', () => {
      stop();
      this.isSignedIn = true;
      this.waiting.cancel();
    });
    void this.automatic.start();
  }

  /** Somebody who has been here before starts at the sign-in page. */
  private async isNewUser(options?: { resize: boolean }): Promise<void> {
    const isKnown = ['username', 'email', 'userId'].some((key) => getStored(key));
    const hasOnboarded = isKnown || (await stateFlag('auth.onboarded').catch(() => false)) === true;
    this.pages.toggleUserForm(hasOnboarded ? 'login' : 'signup', options);
  }

  private showAuthScreen(): void {
    requestLoginWindow().catch(() => console.warn('The sign-in window could not be resized.'));
    write('welcomeMessage', greeting());
    if (!typed('userEmail')) fill('userEmail', getStored('email') ?? '');
    UiElement.getId('newUsername').setInputBehaviour('username');
    for (const id of ['userEmail', 'forgotEmail', 'newEmail']) UiElement.getId(id).setInputBehaviour('email');
    const host = new UiElement(this.host).show();
    // At once: the first thing anybody sees doesn't wait for the fades to warm up.
    if (!this.waiting.giveWay()) host.animate({ opacity: [0, 1] }, { duration: reducedMotion.matches ? 0 : 400, easing: 'ease-out' });
    requestAnimationFrame(() => this.pages.focusFirstField());
  }

  private attachListeners(): void {
    for (const [id, page] of Object.entries(switchPages)) UiEvents.onClick(`#${id}`, () => this.switchTo(page));
    for (const [eye, field] of Object.entries(eyes)) UiEvents.onClick(`#${eye}`, () => this.togglePassword(eye, field));
    UiEvents.onClick('#codeStepBackButton', () => this.handleCodeStepBack());
    UiEvents.onClick('#codeStepResendButton', () => whileBusy('codeStepResendButton', () => this.handleCodeStepResend()));
    UiEvents.onClick('#backToCodeEntry', () => this.pages.toggleUserForm('verify'));
    UiEvents.onClick('#termsAgreementLink', (event) => this.openTerms(event));
    UiEvents.onClick('#passwordAutoFill', () => this.autoFill.fillSavedPassword());
    UiEvents.onClick('#logout', () => whileBusy('logout', () => this.logout()));

    this.onSubmit('loginContainer', 'login', () => {
      this.autoFill.outdate();
      return this.enter(() => this.signIn.login());
    });
    this.onSubmit('signupContainer', 'signup', () => this.enter(() => this.signUp.signup()));
    this.onSubmit('forgotContainer', 'forgotPass', () => this.reset.requestPasswordReset());
    this.onSubmit('verifyContainer', 'codeStepSubmitButton', () => this.submitCodeStep());
    this.onSubmit('resetPasswordContainer', 'submitNewPassword', () => this.reset.completePasswordReset());
    this.codeStep.inputs.attachListeners();
    this.autoFill.attachListeners();
  }

  /** One after the other: two sign-ins at once would show one account with the session of another. */
  private enter(work: () => Promise<void>): Promise<void> {
    this.lastEntry = this.lastEntry.then(() => (this.isSignedIn ? undefined : work()));
    return this.lastEntry;
  }

  private switchTo(page: AuthPage): void {
    if (page === 'forgot' && !typed('forgotEmail')) fill('forgotEmail', typed('userEmail'));
    this.pages.toggleUserForm(page);
  }

  private onSubmit(formId: string, buttonId: string, work: () => Promise<void>): void {
    document.getElementById(formId)?.addEventListener('submit', (event) => {
      event.preventDefault();
      void whileBusy(buttonId, () => {
        // What was wrong with the last attempt says nothing about this one.
        this.alert.close();
        return work();
      });
    });
  }

  private get isResettingPassword(): boolean {
    return this.codeStep.codeStepState.flow === 'password-reset';
  }

  private submitCodeStep(): Promise<void> {
    return this.isResettingPassword ? this.reset.verifyPasswordResetCode() : this.verification.verifyEmailCode();
  }

  private handleCodeStepResend(): Promise<void> {
    return this.isResettingPassword ? this.reset.resend() : this.verification.resendVerificationCode();
  }

  private handleCodeStepBack(): void {
    const page = this.isResettingPassword ? 'forgot' : 'login';
    if (page === 'login') this.pending.clear();
    this.codeStep.close();
    this.pages.toggleUserForm(page);
  }

  private togglePassword(eyeId: string, fieldId: string): void {
    UiElement.getId(fieldId).inputToggleType('password', 'text');
    const isShown = UiElement.getId(fieldId).attr('type') === 'text';
    const eye = document.getElementById(eyeId);
    if (!eye) return;
    eye.ariaPressed = String(isShown);
    eye.querySelector('i')?.setAttribute('class', isShown ? 'icon-eye' : 'icon-eye-off');
  }

  private openTerms(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    // A double click means one window.
    if (event instanceof MouseEvent && event.detail > 1) return;
    openExternalLink(Maker.termsAddress).catch(() => this.alert.showAuthIssue('The terms could not be opened. Please try again.'));
  }

  private async logout(): Promise<void> {
    // It goes with everything else that this computer knows of the user.
    await Promise.race([changesDone(), pause(3000)]);
    if (isChanging(RESOURCE_NAMES))
      return this.stay('Your last change has not reached the server yet. Check your connection and try again.');
    try {
      await signOut(this.service);
    } catch {
      this.stay('Lumeto could not reach the server. Check your connection and try again.');
    }
  }

  private stay(message: string): void {
    EventBus.emit('Notification:Show', { tone: 'warning', eyebrow: 'Account', title: 'Not Logged Out', message });
  }
}
