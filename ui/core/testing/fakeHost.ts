import { vi } from 'vitest';
import type { LumetoRequestOptions } from '#bridge/records';

export interface ServerAnswer {
  status?: number;
  /** An object is sent as JSON. */
  body?: unknown;
  headers?: { etag?: string; 'retry-after'?: string };
}

/** Stands in for the host and the server behind it, for tests of what the page asks and makes of the answers. */
export function answerRequests(answer: (path: string, options: LumetoRequestOptions) => ServerAnswer | Promise<ServerAnswer>) {
  const lumetoRequest = vi.fn(async (options: LumetoRequestOptions) => {
    const { pathname, search } = new URL(options.url);
    const { status = 200, body = { success: true }, headers } = await answer(pathname + search, options);
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    return { statusCode: status, statusMessage: '', body: text, headers: { etag: '', 'retry-after': '', ...headers } };
  });
  window.network = { lumetoRequest } as unknown as typeof window.network;
  return lumetoRequest;
}

export function removeHost(): void {
  delete window.network;
}
