import type { IncomingHttpHeaders } from 'node:http';
import type { Cookie, CookieJar } from '../../platform/types.ts';
import { parseSetCookieHeader } from './setCookie.ts';

/**
 * The API server's cookies in the browsing profile's jar. Reads and writes take
 * turns: a Cookie header built while a reply is being stored would lack the
 * cookie that is just being replaced.
 */
export class ApiCookies {
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(private readonly jar: CookieJar) {}

  /** Empty when the jar has nothing for the URL. */
  getLumetoCookieHeader(url: string): Promise<string> {
    return this.inTurn(async () => {
      const held = new Map<string, Cookie>();
      for (const cookie of await this.jar.get(url)) {
        const current = held.get(cookie.name);
        if (!current || isPreferredCookie(cookie, current)) held.set(cookie.name, cookie);
      }
      return [...held.values()].map(({ name, value }) => `${name}=${value}`).join('; ');
    });
  }

  names(url: string): Promise<Set<string>> {
    return this.inTurn(async () => new Set((await this.jar.get(url)).map(({ name }) => name)));
  }

  remove(url: string, names: readonly string[]): Promise<void> {
    return this.inTurn(async () => {
      for (const name of names) await this.jar.remove(url, name);
    });
  }

  /** Applies the reply's Set-Cookie headers in their order. */
  storeResponseCookies(headers: IncomingHttpHeaders, url: string): Promise<void> {
    const setCookies = headers['set-cookie'] ?? [];
    if (setCookies.length === 0) return Promise.resolve();
    return this.inTurn(async () => {
      for (const header of setCookies) await this.storeResponseCookie(header, url);
    });
  }

  private async storeResponseCookie(header: string, url: string): Promise<void> {
    const cookie = parseSetCookieHeader(header, url);
    if (!cookie) return;
    const removal = this.jar.remove(url, cookie.name);
    // A cookie that has to go but stays would sign the user in again; one that is replaced anyway does no harm.
    if (cookie.remove) return removal;
    await removal.catch(() => {});
    await this.jar.set(cookie.details);
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.lastTurn.then(work);
    this.lastTurn = turn.catch(() => {});
    return turn;
  }
}

/** Decides between two cookies of one name: the longer path, then the later expiry, then the one for this host alone. */
export function isPreferredCookie(candidate: Cookie, current: Cookie): boolean {
  if (candidate.path.length !== current.path.length) return candidate.path.length > current.path.length;
  const [candidateExpiry, currentExpiry] = [candidate.expires ?? 0, current.expires ?? 0];
  if (candidateExpiry !== currentExpiry) return candidateExpiry > currentExpiry;
  return candidate.hostOnly && !current.hostOnly;
}
