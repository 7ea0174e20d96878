import type { LightMyRequestResponse } from 'fastify';
import type { AppOptions } from '#server/core/app';
import { openTestApp, type TestApp } from '#server/testing/testApp';

export const ADA = { username: 'Ada', email: 'Ada@Example.org', password: 'Countess1815', hwid: 'machine-1' };

/** A client as the host is one: a cookie jar and the newest CSRF token. */
export function client(app: TestApp) {
  const jar = new Map<string, string>();
  let csrfToken = '';
  const keep = (reply: LightMyRequestResponse) => {
    for (const { name, value, maxAge } of reply.cookies)
      if (maxAge === 0) jar.delete(name);
      else jar.set(name, value);
    csrfToken = reply.json().csrfToken ?? csrfToken;
    return reply.json();
  };
  const headers = () => ({ cookie: [...jar].map(([name, value]) => `${name}=${value}`).join('; '), 'x-csrf-token': csrfToken });
  return {
    jar,
    get: async (url: string) => keep(await app.server.inject({ url, headers: headers() })),
    post: async (url: string, payload: object) => keep(await app.server.inject({ method: 'POST', url, payload, headers: headers() })),
  };
}

export function codeIn(app: TestApp): string {
  return /^\d{5}$/m.exec(app.mails.at(-1)?.text ?? '')?.[0] ?? '';
}

export function clock(options: Partial<AppOptions> = {}) {
  let time = Date.UTC(2026, 2, 1, 12);
  const app = openTestApp({ now: () => new Date(time), ...options });
  return { app, pass: (minutes: number) => void (time += minutes * 60_000) };
}
