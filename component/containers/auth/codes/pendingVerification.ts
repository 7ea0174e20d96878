interface PendingEmailVerificationAuth {
  email: string;
  username: string;
  userId: string;
  hwid: string;
  password: string;
  isTrustedCookieResume: boolean;
  isTrustedDevice: boolean;
}

type SignInRequest =
  | { email: string; password: string; hwid: string; isTrustedDevice: boolean }
  | { hwid: string; username?: string; userId?: string }
  | { hwid: string; isTrustedCookieResume: true };

type Given = { [Field in keyof PendingEmailVerificationAuth]?: PendingEmailVerificationAuth[Field] | number | null };

const trimmed = (value: unknown) => (value === undefined || value === null ? '' : String(value).trim());

const hasPassword = ({ password, email, username }: PendingEmailVerificationAuth) => Boolean(password && (email || username));

const hasDevice = ({ hwid, username, userId, isTrustedCookieResume }: PendingEmailVerificationAuth) =>
  Boolean(hwid && (username || userId || isTrustedCookieResume));

/**
 * What is needed to sign in by itself once the address is verified. It holds
 * the password, so it lives in memory only and is given out once.
 */
export class PendingVerification {
  private pendingEmailVerificationAuth: PendingEmailVerificationAuth | null = null;

  set(given: Given): void {
    const record = {
      email: trimmed(given.email),
      username: trimmed(given.username),
      userId: trimmed(given.userId),
      hwid: trimmed(given.hwid),
      password: String(given.password ?? ''),
      isTrustedCookieResume: Boolean(given.isTrustedCookieResume),
      isTrustedDevice: Boolean(given.isTrustedDevice),
    };
    if (hasPassword(record)) this.pendingEmailVerificationAuth = record;
    else this.pendingEmailVerificationAuth = hasDevice(record) ? { ...record, isTrustedDevice: true } : null;
  }

  clear(): void {
    this.pendingEmailVerificationAuth = null;
  }

  /** Null when nothing is pending, or something for another address. */
  consumePendingEmailVerificationAuth(verifiedEmail: string): PendingEmailVerificationAuth | null {
    const record = this.pendingEmailVerificationAuth;
    this.clear();
    const isOther = record?.email && verifiedEmail && record.email.toLowerCase() !== verifiedEmail.trim().toLowerCase();
    return isOther ? null : record;
  }
}

/** A device that was already trusted is asked for again as such, otherwise the password serves. */
export function rebuildSignInRequest(record: PendingEmailVerificationAuth, email: string, hwid: string): SignInRequest {
  const { username, userId, password, isTrustedCookieResume, isTrustedDevice } = record;
  if (!password && isTrustedCookieResume) return { hwid, isTrustedCookieResume: true };
  if (!password) return { hwid, ...(username && { username }), ...(userId && { userId }) };
  return { email: record.email || email, password, hwid, isTrustedDevice };
}
