import { canonicalRegion, findMerchantIconEntry } from '#core/ledger/merchantIcons';
import { UserState } from '#core/state/userState';
import { compactKey, normaliseName, type MerchantRecord } from '#domain/merchants';

interface IndexedMerchant {
  record: MerchantRecord;
  names: string[];
  compactNames: string[];
  regions: string[];
}

/** Shorter names stand inside too many others. */
const shortestPart = 4;

/** The user's merchants, made anew whenever their map is another one. */
let source: unknown;
let index: IndexedMerchant[] = [];

function indexedMerchants(): IndexedMerchant[] {
  const map = UserState.MERCHANT_ICONS;
  if (source === map) return index;
  source = map;
  index = Object.entries(map).map(([key, record]) => {
    const names = [...new Set([key, record.name ?? '', ...(record.aliases ?? [])])];
    return {
      record: { ...record, name: record.name?.trim() || key },
      names: names.map(normaliseName).filter(Boolean),
      compactNames: names.map(compactKey).filter(Boolean),
      regions: [record.region, ...(record.regions ?? [])].map(canonicalRegion).filter(Boolean),
    };
  });
  return index;
}

/** How well a name fits: the same one, or one that stands inside the other. */
function scoreName(name: string, compactName: string, { names, compactNames }: IndexedMerchant): number {
  if (names.includes(name) || (compactName && compactNames.includes(compactName))) return 100;
  const holds = (whole: string, part: string) => part.length >= shortestPart && whole.includes(part);
  if (names.some((known) => holds(name, known))) return 95;
  if (compactNames.some((known) => holds(compactName, known))) return 94;
  if (names.some((known) => holds(known, name))) return 92;
  return compactNames.some((known) => holds(known, compactName)) ? 91 : 0;
}

/** Null for a merchant of other regions alone; without a wanted one, every region will do. */
function scoreRegion(wanted: string, { regions }: IndexedMerchant): number | null {
  if (!wanted || regions.length === 0) return 0;
  if (regions.includes(wanted)) return 5;
  return regions.includes('global') ? 4 : null;
}

/** Of two equally good ones, that which shares more of its name. */
function sharedLength(name: string, compactName: string, { names, compactNames }: IndexedMerchant): number {
  const shared = (asked: string, known: readonly string[]) =>
    known.filter((each) => each.includes(asked) || asked.includes(each)).map((each) => Math.min(each.length, asked.length));
  return Math.max(0, ...shared(name, names), ...shared(compactName, compactNames));
}

/** What the user last chose for a merchant, known by the same name or one that is part of the other. */
export function findLocalMerchant(text: string, region = ''): MerchantRecord | undefined {
  const [name, compactName, wanted] = [normaliseName(text), compactKey(text), canonicalRegion(region)];
  if (!name) return undefined;
  let best: { record: MerchantRecord; score: number; length: number } | undefined;
  for (const merchant of indexedMerchants()) {
    const nameScore = scoreName(name, compactName, merchant);
    const regionScore = nameScore > 0 ? scoreRegion(wanted, merchant) : null;
    if (regionScore === null) continue;
    const [score, length] = [nameScore + regionScore, sharedLength(name, compactName, merchant)];
    if (!best || score > best.score || (score === best.score && length > best.length)) best = { record: merchant.record, score, length };
  }
  return best?.record ?? findMerchantIconEntry(text, region);
}
