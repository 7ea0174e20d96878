import { isRecord } from './json';
import type { ApiReply } from './reply';
import type { ResourceVersions } from './resources';

/** Who has signed in, and how far along they are: the reply to every kind of sign-in. */
export interface LoginPayload extends ApiReply {
  userId: string | number;
  username: string;
  email?: string;
  hasOnboarded: boolean;
  hasSeenIntro: boolean;
  hasSeenMobileIntro?: boolean;
  resourceVersions: ResourceVersions;
  requiresEmailVerification?: boolean;
  emailVerified?: boolean;
  /** 64 hexadecimal digits. */
  telemetryUserHash?: string;
  firstLogin?: boolean;
}

/** The same as its reply's own fields. */
export type SignedIn = Omit<LoginPayload, 'success'>;

/** What the user can see and change of their account. */
export interface AccountProfile {
  username: string;
  email: string;
  userId: number;
  createdAt: string;
  lastLogin: string | null;
}

function isIdentifier(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/** Makes a reply dependable: an incomplete one counts as not signed in, not onboarded, nothing seen. */
export function normaliseLoginPayload(reply: unknown): LoginPayload {
  const given = isRecord(reply) ? reply : {};
  return {
    ...given,
    success: Boolean(given.success),
    hasOnboarded: Boolean(given.hasOnboarded),
    hasSeenIntro: Boolean(given.hasSeenIntro),
    userId: isIdentifier(given.userId) ? given.userId : '',
    username: isIdentifier(given.username) ? String(given.username) : '',
    resourceVersions: isRecord(given.resourceVersions) ? { ...given.resourceVersions } : {},
  };
}
