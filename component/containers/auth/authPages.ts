import { requestWindowResize } from '#core/hostBridge';

export type AuthPage = 'login' | 'signup' | 'forgot' | 'verify' | 'resetPassword';

const formIds: Record<AuthPage, string> = {
  login: 'loginContainer',
  signup: 'signupContainer',
  forgot: 'forgotContainer',
  verify: 'verifyContainer',
  resetPassword: 'resetPasswordContainer',
};

/** The buttons of the page switch, and where they lead. */
export const switchPages: Record<string, AuthPage> = { signupPage: 'signup', loginPage: 'login', forgotPage: 'forgot' };

const loginWindow = { width: 380, height: 500 };
/** On a display scaled to 125 % a window can't have every size exactly. */
const rounding = 2;

/** A window that has the size already stays where the user put it. */
export async function requestLoginWindow(): Promise<void> {
  const isNear = (size: number, wanted: number) => Math.abs(size - wanted) <= rounding;
  if (isNear(window.innerWidth, loginWindow.width) && isNear(window.innerHeight, loginWindow.height)) return;
  await requestWindowResize({ ...loginWindow, animate: true, isLogin: true });
}

/** Which of the five forms is in use. */
export class AuthPages {
  #current: AuthPage = 'login';

  constructor(private readonly beforeSwitch: () => void) {}

  get current(): AuthPage {
    return this.#current;
  }

  toggleUserForm(page: AuthPage, { resize = true } = {}): void {
    this.beforeSwitch();
    this.#current = page;
    const options = document.getElementById('userOptionDropdown');
    if (options) options.dataset.page = page;
    if (resize) requestLoginWindow().catch(() => console.warn('The sign-in window could not be resized.'));

    const focused = document.activeElement;
    for (const [id, target] of Object.entries(switchPages)) this.markSwitch(id, target === page);
    for (const [key, id] of Object.entries(formIds)) this.markForm(id, key === page);
    if (focused !== document.activeElement) requestAnimationFrame(() => this.focusFirstField());
  }

  /** The first empty one, so that whoever is known only needs to type the password. */
  focusFirstField(): void {
    const fields = [...document.querySelectorAll<HTMLInputElement>(`#${formIds[this.#current]} .input:enabled`)];
    const next = fields.find((field) => !field.value) ?? fields[0];
    next?.focus();
    next?.select();
  }

  private markSwitch(id: string, isCurrent: boolean): void {
    const button = document.getElementById(id) as HTMLButtonElement | null;
    if (!button) return;
    if (isCurrent) button.blur();
    button.classList.toggle('isActive', isCurrent);
    button.disabled = isCurrent;
    button.ariaHidden = String(isCurrent);
    button.ariaPressed = String(isCurrent);
  }

  private markForm(id: string, isCurrent: boolean): void {
    const form = document.getElementById(id);
    if (!form) return;
    if (!isCurrent && form.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
    form.classList.toggle('isActive', isCurrent);
    form.ariaHidden = String(!isCurrent);
    form.inert = !isCurrent;
  }
}
