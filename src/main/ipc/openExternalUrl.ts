import { isIP } from 'node:net';
import { isAllowedExternalUrl, MAX_EXTERNAL_URL_LENGTH, normaliseMerchantKey, parseExternalUrl } from '#bridge/checks/externalUrl';
import { isPlainRecord } from '#bridge/checks/plainRecord';
import { apiOrigin, settings } from '#settings';
import type { BridgeEvent, Platform } from '../platform/types.ts';
import { isTrustedIpcSender, registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { LumetoProxy } from './fragments/lumetoProxy.ts';

const SUPPORT_EMAIL_URL = `mailto:${settings.supportEmail}`;

type Desktop = Pick<Platform, 'bridge' | 'isPackaged' | 'openExternal'>;

/** Opens addresses outside the application. None of the callers learns why one was refused. */
export function openExternalUrl(platform: Desktop, proxy: Pick<LumetoProxy, 'requestLumeto'>): void {
  registerPrivilegedIpcHandler(platform.bridge, 'open-external-url', (_event, url) => openWebAddress(platform, url));
  registerPrivilegedIpcHandler(platform.bridge, 'open-support-email', () => openSupportEmail(platform));
  registerPrivilegedIpcHandler(platform.bridge, 'open-merchant-website', (event, key) =>
    openMerchantWebsite(platform, proxy, event, key).catch(() => false),
  );
}

async function openWebAddress(platform: Desktop, value: unknown): Promise<void> {
  try {
    const url = parseExternalUrl(value);
    if (isAllowedExternalUrl(url, !platform.isPackaged)) await platform.openExternal(url.href);
    else console.warn('Blocked an unapproved external URL');
  } catch {
    // The error would name the address, and a consent page's address holds a secret.
    console.error('Failed to open external URL');
  }
}

async function openSupportEmail(platform: Desktop): Promise<boolean> {
  try {
    await platform.openExternal(SUPPORT_EMAIL_URL);
    return true;
  } catch (error) {
    console.error('Failed to open support email', error);
    return false;
  }
}

async function openMerchantWebsite(
  platform: Desktop,
  proxy: Pick<LumetoProxy, 'requestLumeto'>,
  event: BridgeEvent,
  merchantKey: unknown,
): Promise<boolean> {
  const key = normaliseMerchantKey(merchantKey);
  const reply = await proxy.requestLumeto({ url: `${apiOrigin}/api/merchant-icons/map` });
  const website = reply.statusCode === 200 ? findWebsite(JSON.parse(reply.body), key) : null;
  // The page may have reloaded or moved on while the map was fetched.
  if (!website || !isPublicWebsite(website) || !isTrustedIpcSender(event)) return false;
  await platform.openExternal(website.href);
  return true;
}

function findWebsite(reply: unknown, key: string): URL | null {
  if (!isPlainRecord(reply) || reply.success !== true || !isPlainRecord(reply.merchantMap)) return null;
  const merchant = Object.hasOwn(reply.merchantMap, key) ? reply.merchantMap[key] : null;
  if (!isPlainRecord(merchant) || typeof merchant.website !== 'string' || merchant.website.length > MAX_EXTERNAL_URL_LENGTH) return null;
  return new URL(merchant.website);
}

/** Merchant data come from many hands: nothing on this computer or its network may be opened through them. */
function isPublicWebsite(url: URL): boolean {
  const host = url.hostname.replace(/\.$/, '');
  return (
    ['http:', 'https:'].includes(url.protocol) &&
    !(url.username || url.password || url.port) &&
    host.includes('.') &&
    !host.startsWith('[') &&
    !host.endsWith('.localhost') &&
    !host.endsWith('.local') &&
    isIP(host) === 0
  );
}
