import type { SignedIn } from '#domain/session';
import type { ServerContext } from '#server/core/context';
import type { SessionUser } from '#server/core/routes';
import { usageHash, type User } from './users';

/** What a client needs to know at the start of its work; sign-in, account status and onboarding answer with it. */
export function loginPayload(context: ServerContext, user: User, session: SessionUser): SignedIn {
  return {
    userId: user.id,
    username: user.username,
    email: user.email,
    hasOnboarded: user.hasOnboarded,
    hasSeenIntro: user.hasSeenIntro,
    hasSeenMobileIntro: user.hasSeenMobileIntro,
    telemetryUserHash: usageHash(context, user.id),
    resourceVersions: context.changes.versions(user.id),
    csrfToken: session.csrfToken,
  };
}
