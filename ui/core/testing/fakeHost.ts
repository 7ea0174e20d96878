import { vi } from 'vitest';
import type { LumetoRequestOptions } from '#bridge/records';
import { ApiClient } from '../service/apiClient';

export interface ServerAnswer {
  status?: number;
  /** An object is sent as JSON. */
  body?: unknown;
  headers?: { etag?: string; 'retry-after'?: string };
}

const unanswered = new Set<Promise<unknown>>();

/** Stands in for the host and the server behind it, for tests of what the page asks and makes of the answers. */
export function answerRequests(answer: (path: string, options: LumetoRequestOptions) => ServerAnswer | Promise<ServerAnswer>) {
  const reply = async (options: LumetoRequestOptions) => {
    const { pathname, search } = new URL(options.url);
    const { status = 200, body = { success: true }, headers } = await answer(pathname + search, options);
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    return { statusCode: status, statusMessage: '', body: text, headers: { etag: '', 'retry-after': '', ...headers } };
  };
  // Some of an earlier test are never answered, and would leave those of this one waiting for their turn.
  unanswered.clear();
  ApiClient.activeRequests = 0;
  ApiClient.requestQueue.length = 0;
  const lumetoRequest = vi.fn((options: LumetoRequestOptions) => {
    const request = reply(options);
    const forget = () => unanswered.delete(request);
    unanswered.add(request);
    request.then(forget, forget);
    return request;
  });
  window.network = { lumetoRequest } as unknown as typeof window.network;
  return lumetoRequest;
}

const nextTask = () => new Promise((resolve) => setTimeout(resolve));

/**
 * For tests of what an answer must not do: whatever the page has asked is answered by then, what it asked because of that
 * too, and it has done with the answers what it does at once.
 */
export async function allAnswered(): Promise<void> {
  await nextTask();
  while (unanswered.size > 0) {
    await Promise.allSettled(unanswered);
    await nextTask();
  }
}

export function removeHost(): void {
  delete window.network;
}
