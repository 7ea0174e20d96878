import { compactKey } from '#domain/merchants';
import { Catalogue, type CatalogueMerchant } from '#server/merchants/catalogue/catalogue';
import { payeeWords } from './payees';

interface NamedMerchant {
  merchant: CatalogueMerchant;
  /** The bank's text says nothing beside the name. */
  isSure: boolean;
}

const byRegion = new Map<string, Map<string, CatalogueMerchant>>();

/** The merchant of the catalogue that a bank's text names. */
export function findMerchant(counterparty: string, region: string): NamedMerchant | null {
  const known = keysOf(region);
  const words = payeeWords(counterparty);
  for (let count = words.length; count > 0; count -= 1) {
    const key = words.slice(0, count).join('');
    const merchant = key.length > 2 ? known.get(key) : undefined;
    if (merchant) return { merchant, isSure: count === words.length };
  }
  const merchant = known.get(compactKey(counterparty));
  return merchant ? { merchant, isSure: true } : null;
}

function keysOf(region: string): Map<string, CatalogueMerchant> {
  let known = byRegion.get(region);
  if (!known) {
    // The region's own merchants come first, and stay.
    known = new Map(
      Catalogue.of(region)
        .toReversed()
        .flatMap((merchant) => merchant.keys.map((key) => [compactKey(key), merchant])),
    );
    byRegion.set(region, known);
  }
  return known;
}

/** "Tesco Stores" for "TESCO STORES"; a name in mixed letters stays as the bank gives it, without whoever took the money for it. */
export function readableName(counterparty: string): string {
  const whole = counterparty.trim();
  // What follows may also be no name but a number: "AMAZON* 4K2HS81".
  const behindTaker = /^[^*]*\*\s*(?=\p{L})([^\d]+)$/u.exec(whole)?.[1];
  const name = behindTaker ?? whole;
  const isShouted = name === name.toUpperCase() || name === name.toLowerCase();
  return isShouted ? name.toLowerCase().replace(STARTS, (start) => start.toUpperCase()) : name;
}

/** After any sign, as in "M&S", but for "Sainsbury's"; after a full stop only where that stands behind an initial. */
const STARTS = /(?<![\p{L}\p{N}.'’])\p{L}|(?<=(?<!\p{L})\p{L}\.)\p{L}/gu;
