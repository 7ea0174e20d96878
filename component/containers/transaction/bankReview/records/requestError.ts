import type { ApiReply } from '#domain/reply';

export class RateLimited extends Error {}

export function requestError(reply: (ApiReply & { status?: unknown; error?: unknown }) | undefined): Error {
  const { status, code, error } = reply ?? {};
  const isLimited =
    status === 429 || String(code ?? '').endsWith('_RATE_LIMITED') || /rate limit|too many requests/i.test(String(error ?? ''));
  return isLimited ? new RateLimited('Bank Activity is rate limited.') : new Error('Bank Activity request failed.');
}
