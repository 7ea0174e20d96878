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
}

/** The key form of a merchant's name: two names denote one merchant when their keys are equal. */
export function normaliseName(name: string): string {
  return name.trim().toLowerCase().replaceAll('\u2019', "'").replace(/\s+/g, ' ');
}
