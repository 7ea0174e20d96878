import { settings } from '#settings';

/** The workspace's address for the host, and the one under which the engine shows it. */
const hostOrigin = `${settings.scheme}://app`;
export const pageOrigin = `https://${settings.pageHost}`;

export function toPageUrl(url: string): string {
  const rest = url.startsWith(hostOrigin) ? url.slice(hostOrigin.length) : null;
  if (rest === null || !/^([/?#]|$)/.test(rest)) return url;
  return pageOrigin + (rest.startsWith('/') ? rest : `/${rest}`);
}

export function toHostUrl(url: string): string {
  return isPageUrl(url) ? hostOrigin + url.slice(pageOrigin.length) : url;
}

export function isPageUrl(url: string): boolean {
  return url === pageOrigin || url.startsWith(`${pageOrigin}/`);
}
