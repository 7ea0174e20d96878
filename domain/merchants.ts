/** What is known of a merchant: its icon, and what was last chosen for it. */
export interface MerchantRecord {
  hash?: string | null;
  /** Second spelling of the hash. */
  image_hash?: string | null;
  regionHashes?: Record<string, string>;
  website?: string;
  name?: string;
  category?: string;
  card?: string;
  region?: string;
  regions?: string[];
  /** Other names. */
  aliases?: string[];
}

/** Of a merchant, or a source of income, in the ledger. */
export const longestMerchantName = 200;

/** Most names have single spaces only: to leave those alone is much quicker for a whole ledger. */
const untidySpaces = /\s\s+|[^\S ]/g;

/** The key form of a merchant's name: two names denote one merchant when their keys are equal. */
export function normaliseName(name: string): string {
  return name.trim().toLowerCase().replaceAll('\u2019', "'").replace(untidySpaces, ' ');
}

/** "mcdonalds" for "McDonald's", "caffenero" for "Caffè Nero": banks leave accents out, in Greek as well. */
export function compactKey(name: string): string {
  const plain = normaliseName(name)
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
  return plain.normalize('NFC').replace(/[^\p{L}\p{M}\p{N}]+/gu, '');
}

/** Two names denote one merchant when they share one of these. */
export function merchantKeys(name: string): string[] {
  return [...new Set([normaliseName(name), compactKey(name)])].filter((key) => key !== '');
}

/** One merchant that a search found. */
export interface FoundMerchant {
  name: string;
  /** Of its icon. */
  image_hash: string;
  category: string;
  region: string;
}

/** What the user may say of a merchant's icon. */
export const iconFaults = [
  'incorrect_logo_or_merchant',
  'outdated_branding',
  'low_quality_or_unreadable',
  'offensive_or_inappropriate',
] as const;

export type IconFault = (typeof iconFaults)[number];
