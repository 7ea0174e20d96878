import { bindBridge } from '#core/hostBridge';
import type { AuthAlert } from './authAlert';
import { fill, typed } from './authFields';

const fieldIds = ['userEmail', 'userPassword'];
const offerGap = 4;

const offerButton = () => document.getElementById('passwordAutoFill') as HTMLButtonElement | null;
const isLoginFormActive = () => Boolean(document.getElementById('loginContainer')?.classList.contains('isActive'));

/** Offers the logins that the operating system keeps, where the host can reach them. */
export class PasswordAutoFill {
  private passwordAutoFillAvailable = false;
  private passwordAutoFillDismissed = false;
  private passwordAutoFillPending = false;
  /** Raised by everything that makes an answer still on its way stale. */
  private passwordAutoFillRevision = 0;

  constructor(private readonly alert: AuthAlert) {}

  async setupPasswordAutoFill(): Promise<void> {
    try {
      const state = await bindBridge('passwordAutoFill', 'getState')?.();
      this.passwordAutoFillAvailable = state?.available === true;
    } catch {
      this.passwordAutoFillAvailable = false;
    }
    this.updatePasswordAutoFill();
  }

  outdate(): void {
    this.passwordAutoFillRevision++;
  }

  hidePasswordAutoFill(): void {
    const offer = offerButton();
    if (offer) offer.hidden = true;
    for (const id of fieldIds) document.getElementById(id)?.removeAttribute('aria-describedby');
  }

  updatePasswordAutoFill(): void {
    this.hidePasswordAutoFill();
    const offer = offerButton();
    const field = document.activeElement;
    const isWanted = this.passwordAutoFillAvailable && !this.passwordAutoFillPending && !this.passwordAutoFillDismissed;
    if (!offer || !isWanted || !isLoginFormActive() || !document.hasFocus()) return;
    if (!(field instanceof HTMLInputElement) || !fieldIds.includes(field.id) || field.value) return;

    const place = field.closest<HTMLElement>('.authField') ?? field;
    offer.style.top = `${place.offsetTop + field.offsetHeight + offerGap}px`;
    offer.hidden = false;
    field.setAttribute('aria-describedby', 'passwordAutoFillHint');
  }

  attachListeners(): void {
    for (const id of fieldIds) {
      const field = document.getElementById(id);
      const offerAgain = () => {
        this.passwordAutoFillDismissed = false;
        this.updatePasswordAutoFill();
      };
      field?.addEventListener('input', () => this.outdate());
      for (const type of ['focus', 'click', 'input']) field?.addEventListener(type, offerAgain);
      field?.addEventListener('blur', () => this.hidePasswordAutoFill());
      field?.addEventListener('keydown', (event) => this.handleKey(event));
    }
    // A press on the offer would otherwise take the focus, and with it the offer.
    offerButton()?.addEventListener('pointerdown', (event) => event.button === 0 && event.preventDefault());
    offerButton()?.addEventListener('mousedown', (event) => event.button === 0 && event.preventDefault());
    window.addEventListener('blur', () => this.hidePasswordAutoFill());
    window.addEventListener('focus', () => this.updatePasswordAutoFill());
    window.addEventListener('resize', () => this.updatePasswordAutoFill());
  }

  async fillSavedPassword(): Promise<void> {
    const request = bindBridge('passwordAutoFill', 'request');
    const offer = offerButton();
    if (!this.passwordAutoFillAvailable || this.passwordAutoFillPending || !offer || !request || !isLoginFormActive()) return;

    const entries = () => fieldIds.map(typed).join('\n');
    const [revision, before] = [this.passwordAutoFillRevision, entries()];
    this.passwordAutoFillPending = true;
    offer.disabled = true;
    offer.ariaBusy = 'true';
    this.hidePasswordAutoFill();
    try {
      const answer = await request();
      const isStale = revision !== this.passwordAutoFillRevision || before !== entries() || !isLoginFormActive();
      if (isStale || answer.status === 'cancelled' || answer.status === 'busy') return;
      if (answer.status === 'success') {
        fill('userEmail', answer.username);
        fill('userPassword', answer.password);
        this.alert.close();
        document.getElementById('login')?.focus();
        return;
      }
      this.alert.showAuthIssue("Unable to fill from Passwords. Use a saved login for this app's website or enter your email and password.");
      void this.setupPasswordAutoFill();
    } catch {
      if (revision !== this.passwordAutoFillRevision) return;
      this.alert.showAuthIssue('Unable to fill your password. Please enter it manually.');
    } finally {
      this.passwordAutoFillPending = false;
      offer.disabled = false;
      offer.ariaBusy = null;
      this.updatePasswordAutoFill();
    }
  }

  private handleKey(event: KeyboardEvent): void {
    const isPlain = !event.isComposing && !event.repeat && !event.altKey && !event.ctrlKey && !event.metaKey && !event.shiftKey;
    if (!isPlain || offerButton()?.hidden !== false) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      this.passwordAutoFillDismissed = true;
      this.hidePasswordAutoFill();
    } else if (event.key === 'ArrowDown') {
      event.preventDefault();
      void this.fillSavedPassword();
    }
  }
}
