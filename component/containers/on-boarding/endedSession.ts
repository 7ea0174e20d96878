import type { ApiReply } from '#domain/reply';

/** Where the session has ended, the page starts anew and signs in, or asks to. The answers are kept. */
export function leaveEndedSession(reply: ApiReply | null): boolean {
  const hasEnded = reply?.message === 'Unauthorized';
  if (hasEnded) window.location.reload();
  return hasEnded;
}
