import { isOpenBankingHost, settings } from '#settings';

export const MAX_EXTERNAL_URL_LENGTH = 2048;

const MAX_MERCHANT_KEY_LENGTH = 256;
const EXACT_HOSTS: readonly string[] = [settings.apiHost, settings.websiteHost, settings.snapTradePortalHost];

/** A web address that may be opened outside the application; plain HTTP is for `localhost` alone. */
export function isAllowedExternalUrl(url: URL, allowsLocalhost: boolean): boolean {
  if (url.username || url.password) return false;
  if (url.protocol === 'http:') return allowsLocalhost && url.hostname === 'localhost';
  return url.protocol === 'https:' && (EXACT_HOSTS.includes(url.hostname) || isOpenBankingHost(url.hostname));
}

export function parseExternalUrl(value: unknown): URL {
  if (typeof value !== 'string' || value.length > MAX_EXTERNAL_URL_LENGTH) throw new Error('External URL is invalid');
  return new URL(value);
}

export function normaliseExternalUrl(value: unknown): string {
  const url = parseExternalUrl(value);
  if (url.username || url.password) throw new Error('External URL credentials are not allowed');
  // Only the host knows whether this is a development run, and refuses `localhost` in any other.
  if (!isAllowedExternalUrl(url, true)) throw new Error('External URL host is not allowed');
  return url.href;
}

export function normaliseMerchantKey(value: unknown): string {
  if (typeof value !== 'string' || value.length > MAX_MERCHANT_KEY_LENGTH || !value.trim()) throw new Error('Merchant key is invalid');
  return value.trim();
}
