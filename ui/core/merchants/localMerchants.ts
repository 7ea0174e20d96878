import { canonicalRegion, findMerchantIconEntry } from '#core/ledger/merchantIcons';
import { UserState } from '#core/state/userState';
import { compactKey, normaliseName, type MerchantRecord } from '#domain/merchants';

interface IndexedMerchant {
  record: MerchantRecord;
  names: string[];
  compactNames: string[];
  /** Each name as it may stand in another one, and what may stand in it. */
  parts: string[];
  runs: Set<string>;
  regions: string[];
}

interface AskedName {
  name: string;
  compactName: string;
  part: string;
  runs: ReadonlySet<string>;
}

/** Shorter names stand inside too many others. */
const shortestPart = 4;
/** So long a name is hardly a part of another word by chance: "Trainline" in "THETRAINLINE.COM", "SPOTIFYUK". */
const longPart = 7;

/** The words of a name without what banks glue to them, such as a shop's number. */
const wordsOf = (name: string) =>
  (
    normaliseName(name)
      .replaceAll("'", '')
      .match(/[\p{L}\p{M}]+|\p{N}+/gu) ?? []
  )
    .filter((word) => !/^\d{3,}$/.test(word))
    // A file may have a whole letter there.
    .slice(0, 20);

/** Whatever whole words may spell, written as one: "Shell" stands in "Shell Garage", not in "Shelley's Garage". */
function runsOf(name: string): string[] {
  const words = wordsOf(name);
  return words.flatMap((_word, start) => words.slice(start).map((_last, more) => words.slice(start, start + more + 1).join('')));
}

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
      parts: names.map((name) => wordsOf(name).join('')).filter((part) => part.length >= shortestPart),
      runs: new Set(names.flatMap(runsOf)),
      regions: [record.region, ...(record.regions ?? [])].map(canonicalRegion).filter(Boolean),
    };
  });
  return index;
}

/** How well a name fits: the same one, or one that stands inside the other. */
function scoreName({ name, compactName, part, runs }: AskedName, known: IndexedMerchant): number {
  if (known.names.includes(name) || (compactName && known.compactNames.includes(compactName))) return 100;
  if (known.parts.some((each) => runs.has(each) || (each.length >= longPart && part.includes(each)))) return 95;
  // Banks cut long names off: "MARKS & SPENC".
  const isCutOff = part.length > longPart && known.parts.some((each) => each.startsWith(part));
  return isCutOff || (part.length >= shortestPart && known.runs.has(part)) ? 92 : 0;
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
  const asked = { name, compactName, part: wordsOf(text).join(''), runs: new Set(runsOf(text)) };
  let best: { record: MerchantRecord; score: number; length: number } | undefined;
  for (const merchant of indexedMerchants()) {
    const nameScore = scoreName(asked, merchant);
    const regionScore = nameScore > 0 ? scoreRegion(wanted, merchant) : null;
    if (regionScore === null) continue;
    const [score, length] = [nameScore + regionScore, sharedLength(name, compactName, merchant)];
    if (!best || score > best.score || (score === best.score && length > best.length)) best = { record: merchant.record, score, length };
  }
  return best?.record ?? findMerchantIconEntry(text, region);
}
