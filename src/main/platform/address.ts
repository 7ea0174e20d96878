import { appOrigin, isOpenBankingHost, settings } from '#settings';

/** The engine shows the workspace under this address; for the host it is `appOrigin`. */
export const pageOrigin = `https://${settings.pageHost}`;

export function toPageUrl(url: string): string {
  const rest = url.startsWith(appOrigin) ? url.slice(appOrigin.length) : null;
  if (rest === null || !/^([/?#]|$)/.test(rest)) return url;
  return pageOrigin + (rest.startsWith('/') ? rest : `/${rest}`);
}

export function toHostUrl(url: string): string {
  return isPageUrl(url) ? appOrigin + url.slice(pageOrigin.length) : url;
}

export function isPageUrl(url: string): boolean {
  return url === pageOrigin || url.startsWith(`${pageOrigin}/`);
}

/** The one way out of the local server's pages. */
export function isBankConsent(url: string): boolean {
  const { protocol, hostname } = new URL(url);
  return protocol === 'https:' && isOpenBankingHost(hostname);
}
