import type { PasswordAutoFillResult } from '#bridge/records';
import type { BridgeEvent, PasswordPicker, Platform, PlatformWindow } from '../platform/types.ts';
import { getTrustedRendererWindow, isTrustedIpcSender, registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';

const EMAIL_ADDRESS = /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/;
const MAX_USERNAME_BYTES = 254;
const MAX_PASSWORD_BYTES = 4096;

type Desktop = Pick<Platform, 'bridge' | 'once' | 'passwordPicker'>;
type PickerAnswer = Awaited<ReturnType<PasswordPicker['request']>>;

/** Offers the system's saved passwords to the sign-in screen, where the system has such a picker. */
export function registerPasswordAutoFill(platform: Desktop): void {
  let isPending = false;

  const request = async (event: BridgeEvent): Promise<PasswordAutoFillResult> => {
    const picker = platform.passwordPicker;
    const window = getTrustedRendererWindow();
    if (!isAvailable(picker) || !window || !window.isVisible() || !window.isFocused()) return { status: 'unavailable' };
    if (isPending) return { status: 'busy' };
    isPending = true;

    let isCancelled = false;
    const cancel = (): void => {
      isCancelled = true;
      picker.cancel();
    };
    const subscriptions = [
      event.page.once('navigating', cancel),
      event.page.once('destroyed', cancel),
      platform.once('before-quit', cancel),
    ];
    try {
      const answer = await askPicker(picker, window);
      return isCancelled || !isTrustedIpcSender(event) ? { status: 'cancelled' } : readAnswer(answer);
    } finally {
      isPending = false;
      subscriptions.forEach((unsubscribe) => unsubscribe());
    }
  };

  registerPrivilegedIpcHandler(platform.bridge, 'password-autofill:state', () => ({ available: isAvailable(platform.passwordPicker) }));
  registerPrivilegedIpcHandler(platform.bridge, 'password-autofill:request', request);
}

function isAvailable(picker: PasswordPicker | null): picker is PasswordPicker {
  try {
    return picker?.isAvailable() === true;
  } catch {
    return false;
  }
}

async function askPicker(picker: PasswordPicker, window: PlatformWindow): Promise<PickerAnswer> {
  try {
    return await picker.request(window);
  } catch {
    return { status: 'failed' };
  }
}

function readAnswer({ status, username, password }: PickerAnswer): PasswordAutoFillResult {
  if (status === 'cancelled' || status === 'unavailable') return { status };
  return status === 'success' && isUsername(username) && isPassword(password) ? { status, username, password } : { status: 'failed' };
}

function isUsername(value: unknown): value is string {
  return typeof value === 'string' && EMAIL_ADDRESS.test(value) && Buffer.byteLength(value) <= MAX_USERNAME_BYTES;
}

function isPassword(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && Buffer.byteLength(value) <= MAX_PASSWORD_BYTES;
}
