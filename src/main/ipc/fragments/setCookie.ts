import type { Cookie } from '../../platform/types.ts';

interface ParsedSetCookie {
  details: Cookie;
  name: string;
  /** The header deletes the cookie instead of setting it. */
  remove: boolean;
}

/** Reads one Set-Cookie header; null when it names no cookie. Every cookie is kept for HTTPS only. */
export function parseSetCookieHeader(header: string, requestUrl: string): ParsedSetCookie | null {
  const [pair = '', ...attributes] = header
    .split(';')
    .map((piece) => piece.trim())
    .filter(Boolean);
  const separator = pair.indexOf('=');
  const name = pair.slice(0, Math.max(separator, 0)).trim();
  if (!name) return null;

  const { hostname } = new URL(requestUrl);
  const details: Cookie = {
    name,
    value: pair.slice(separator + 1),
    domain: hostname,
    path: '/',
    hostOnly: true,
    secure: true,
    httpOnly: false,
    sameSite: 'unspecified',
  };
  const now = Math.floor(Date.now() / 1000);
  let remove = false;

  for (const attribute of attributes) {
    const [key = '', ...rest] = attribute.split('=');
    const value = rest.join('=').trim();
    switch (key.trim().toLowerCase()) {
      case 'domain': {
        const domain = normaliseCookieDomain(value, hostname);
        if (domain) Object.assign(details, { domain, hostOnly: false });
        break;
      }
      case 'expires': {
        const expires = parseCookieExpiry(value);
        if (expires === null) break;
        details.expires = expires;
        remove = expires <= now;
        break;
      }
      case 'max-age': {
        const seconds = Number.parseInt(value, 10);
        if (seconds > 0) details.expires = now + seconds;
        else if (seconds <= 0) remove = true;
        break;
      }
      case 'httponly':
        details.httpOnly = true;
        break;
      case 'path':
        details.path = value || '/';
        break;
      case 'samesite':
        details.sameSite = normaliseSameSite(value);
        break;
    }
  }
  return { details, name, remove };
}

/** The domain a cookie may be set for; empty when the request's host doesn't lie in it. */
function normaliseCookieDomain(value: string, hostname: string): string {
  const domain = value.trim().toLowerCase().replace(/^\./, '');
  return domain && `.${hostname}`.endsWith(`.${domain}`) ? domain : '';
}

function parseCookieExpiry(value: string): number | null {
  const time = Date.parse(value);
  return Number.isNaN(time) ? null : Math.floor(time / 1000);
}

function normaliseSameSite(value: string): Cookie['sameSite'] {
  const name = value.trim().toLowerCase();
  return name === 'none' || name === 'lax' || name === 'strict' ? name : 'unspecified';
}
