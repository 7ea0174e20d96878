interface PendingSignIn {
  email?: string;
  hwid: string;
  /** Without one the device is trusted, and asks as such again. */
  password?: string;
  isTrustedDevice?: boolean;
}

type SignInRequest =
  | { email: string; password: string; hwid: string; isTrustedDevice: boolean }
  | { hwid: string; isTrustedCookieResume: true };

/**
 * What is needed to sign in by itself once the address is verified. It holds
 * the password, so it lives in memory only and is given out once.
 */
export class PendingVerification {
  private pendingEmailVerificationAuth: PendingSignIn | null = null;

  set(record: PendingSignIn): void {
    this.pendingEmailVerificationAuth = record;
  }

  clear(): void {
    this.pendingEmailVerificationAuth = null;
  }

  /** Null when nothing is pending, or something for another address. */
  consumePendingEmailVerificationAuth(verifiedEmail: string): PendingSignIn | null {
    const record = this.pendingEmailVerificationAuth;
    this.clear();
    const isOther = record?.email && record.email.trim().toLowerCase() !== verifiedEmail.trim().toLowerCase();
    return isOther ? null : record;
  }
}

export function rebuildSignInRequest(record: PendingSignIn, email: string): SignInRequest {
  const { hwid, password, isTrustedDevice = false } = record;
  return password ? { email, password, hwid, isTrustedDevice } : { hwid, isTrustedCookieResume: true };
}
