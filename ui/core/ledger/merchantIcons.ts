import { currencies } from '#domain/currencies';
import type { MerchantRecord } from '#domain/merchants';
import { normaliseName, titleCase } from '../markup';
import { Endpoints } from '../service/endpoints';
import { UserState } from '../state/userState';

/** Points every country's name, currency and country code to its name; a code that several share points nowhere. */
const REGION_ALIASES = regionAliases();

function regionAliases(): Map<string, string | null> {
  const aliases = new Map<string, string | null>();
  for (const [name, { CODE, COUNTRY }] of Object.entries(currencies)) {
    const region = name.toLowerCase();
    for (const alias of [region, CODE.toLowerCase(), COUNTRY.toLowerCase()]) {
      const known = aliases.get(alias);
      aliases.set(alias, known === undefined || known === region ? region : null);
    }
  }
  return aliases;
}

/** One form for "UK", "GBP" and "United Kingdom". */
export function canonicalRegion(region: unknown): string {
  const text = String(region ?? '')
    .trim()
    .toLowerCase();
  return REGION_ALIASES.get(text) || text;
}

function ownEntry(name: string): MerchantRecord | undefined {
  const key = normaliseName(name);
  return key !== '' && Object.hasOwn(UserState.MERCHANT_ICONS, key) ? UserState.MERCHANT_ICONS[key] : undefined;
}

/** The user's merchant of that name, if it is known in the region. */
export function findMerchantIconEntry(name: string, region = ''): MerchantRecord | undefined {
  const entry = ownEntry(name);
  const wanted = canonicalRegion(region);
  if (!entry || wanted === '') return entry;
  return [...(entry.regions ?? []), entry.region].some((known) => canonicalRegion(known) === wanted) ? entry : undefined;
}

/** The region's own icon before the merchant's general one; empty when there is none. */
export function getMerchantIconHash(name: string, region = ''): string {
  const entry = ownEntry(name);
  return (entry && (regionHashFor(entry, region) || entry.hash || entry.image_hash)) || '';
}

export function regionHashFor(entry: MerchantRecord, region: string): string {
  const wanted = canonicalRegion(region);
  const hashes = Object.entries(entry.regionHashes ?? {});
  return hashes.find(([known, hash]) => hash && canonicalRegion(known) === wanted)?.[1].trim() ?? '';
}

/** The address of an icon's picture; empty for anything that is no hash of one. */
export function merchantIconAddress(hash: unknown): string {
  const text = String(hash ?? '')
    .trim()
    .toLowerCase();
  return /^[0-9a-f]{32}$/.test(text) ? Endpoints.RESOLVE_ICONS(text) : '';
}

/** A region as it is written in the settings. */
export function regionLabel(region: string): string {
  const wanted = canonicalRegion(region);
  return Object.keys(currencies).find((name) => name.toLowerCase() === wanted) ?? titleCase(wanted);
}
