/*
 * Holds cookies in an array and matches them to a URL by host and path, with each operation
 * finishing in a later turn.
 */
import type { Cookie, CookieJar } from '../platform/types.ts';

/** A cookie jar for tests that takes a moment for everything, as the browser's does. */
export class MemoryJar implements CookieJar {
  cookies: Cookie[] = [];

  async get(url: string): Promise<Cookie[]> {
    await pause();
    return this.cookies.filter((cookie) => applies(cookie, url));
  }

  async set(cookie: Cookie): Promise<void> {
    // Waiting comes before reading, so the replacement below runs in one go and overlapping calls
    // don't lose each other's cookies.
    await pause();
    this.cookies = [
      ...this.cookies.filter(({ name, domain, path }) => name !== cookie.name || domain !== cookie.domain || path !== cookie.path),
      cookie,
    ];
  }

  async remove(url: string, name: string): Promise<void> {
    await pause();
    this.cookies = this.cookies.filter((cookie) => cookie.name !== name || !applies(cookie, url));
  }
}

function applies({ domain, hostOnly, path }: Cookie, url: string): boolean {
  const { hostname, pathname } = new URL(url);
  return (hostname === domain || (!hostOnly && hostname.endsWith(`.${domain}`))) && pathname.startsWith(path);
}

function pause(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}
