import type { Cookie, CookieJar } from '../../types.ts';
import type { Browser } from './browser.ts';

interface BrowserCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  expires: number;
  httpOnly: boolean;
  secure: boolean;
  session: boolean;
  sameSite?: 'Strict' | 'Lax' | 'None';
}

const SAME_SITE = { strict: 'Strict', lax: 'Lax', none: 'None', unspecified: undefined } as const;

/** The browser's own jar: what is set here goes with the page's requests too. */
export class BrowserCookies implements CookieJar {
  constructor(private readonly browser: Promise<Browser>) {}

  async get(url: string): Promise<Cookie[]> {
    const { hostname, pathname, protocol } = new URL(url);
    const { cookies } = await (await this.browser).send<{ cookies: BrowserCookie[] }>('Storage.getCookies');
    return cookies
      .filter(
        (cookie) => matchesHost(hostname, cookie.domain) && matchesPath(pathname, cookie.path) && (!cookie.secure || protocol === 'https:'),
      )
      .map(toCookie);
  }

  async set(cookie: Cookie): Promise<void> {
    const { name, value, domain, path, hostOnly, secure, httpOnly, sameSite, expires } = cookie;
    const host = domain.replace(/^\./, '');
    const place = hostOnly ? { url: `${secure ? 'https' : 'http'}://${host}/` } : { domain: `.${host}` };
    const stored = { name, value, path, secure, httpOnly, sameSite: SAME_SITE[sameSite], expires, ...place };
    await (await this.browser).send('Storage.setCookies', { cookies: [stored] });
  }

  async remove(url: string, name: string): Promise<void> {
    for (const cookie of await this.get(url)) {
      if (cookie.name === name) await this.set({ ...cookie, value: '', expires: 1 });
    }
  }
}

function toCookie({ name, value, domain, path, secure, httpOnly, sameSite, session, expires }: BrowserCookie): Cookie {
  return {
    name,
    value,
    domain: domain.replace(/^\./, ''),
    path,
    hostOnly: !domain.startsWith('.'),
    secure,
    httpOnly,
    sameSite: sameSite ? (sameSite.toLowerCase() as Cookie['sameSite']) : 'unspecified',
    ...(session ? {} : { expires }),
  };
}

function matchesHost(hostname: string, domain: string): boolean {
  return domain.startsWith('.') ? hostname === domain.slice(1) || hostname.endsWith(domain) : hostname === domain;
}

function matchesPath(pathname: string, path: string): boolean {
  return pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`);
}
