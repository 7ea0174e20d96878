import { compactKey } from '../merchants';
import { merchantsOf, regions, type KnownMerchant } from './knownMerchants';
import { payeeWords, allWords } from './payeeWords';

interface NamedMerchant {
  merchant: KnownMerchant;
  /** The text says nothing beside the name, or only which branch. */
  isSure: boolean;
}

/** A branch's number says where, not who, as does the town behind it: "BOOTS 1124 CAMBRIDGE". Longer numbers are a contract's. */
const BRANCH = /(?<=\p{L})[^\p{L}\d]+\p{L}?\d{3,5}(?!\d).*/u;

const byRegion = new Map<string, Map<string, KnownMerchant>>();

/** The merchant whose name a text begins with, whether a bank or a person wrote it: "Tesco" for "Tesco Extra". The longest name counts. */
export function findMerchant(text: string, region: string): NamedMerchant | null {
  const known = keysOf(region);
  // What banks add may be part of a name, as in "Co-op".
  for (const wordsOf of [payeeWords, allWords]) {
    const words = wordsOf(text);
    for (let count = words.length; count > 0; count -= 1) {
      const key = compactKey(words.slice(0, count).join(''));
      const merchant = key.length > 2 || count === words.length ? known.get(key) : undefined;
      if (merchant) return { merchant, isSure: count >= wordsOf(text.replace(BRANCH, '')).length };
    }
  }
  return null;
}

/** What people file a merchant under: in the region, else wherever there is one of just that name. */
export function usualCategory(name: string, region: string): string | undefined {
  const key = compactKey(name);
  const elsewhere = () => regions.flatMap(merchantsOf).find(({ keys }) => keys.includes(key));
  return (findMerchant(name, region)?.merchant ?? elsewhere())?.category;
}

function keysOf(region: string): Map<string, KnownMerchant> {
  let known = byRegion.get(region);
  if (!known) {
    // The region's own merchants come first, and stay.
    const merchants = [...merchantsOf(region), ...merchantsOf()].toReversed();
    known = new Map(merchants.flatMap((merchant) => merchant.keys.map((key) => [compactKey(key), merchant])));
    byRegion.set(region, known);
  }
  return known;
}
