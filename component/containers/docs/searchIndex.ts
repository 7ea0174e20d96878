import { levenshtein } from '#core/markup';
import { plainText, shorten, summaryOf } from './docsContent';
import type { DocsNode, DocumentationStore } from './documentationStore';

export interface DocsSearchEntry {
  id: string;
  title: string;
  /** Where it stands in the tree. */
  meta: string;
  excerpt: string;
  titleSearch: string;
  keySearch: string;
  summarySearch: string;
  sectionTitles: readonly string[];
  searchText: string;
}

const excerptLength = 112;
const mostResults = 6;
/** Of 100; a typing mistake or two in a title stay above it. */
const similarEnough = 46;
/** "How do I add a card" asks for what "add a card" does; every guide has some of these words. */
const questionStart = /^(how|where|when|why|what) (to|do|does|can|should|is|are)( (i|we|my|the|a))? /;

export function normalise(value: unknown): string {
  return String(value ?? '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

export function indexGuides(store: Pick<DocumentationStore, 'nodes' | 'content'>): Map<string, DocsSearchEntry> {
  return new Map(Array.from(store.nodes.values(), (node) => [node.id, entryOf(node, store)]));
}

function entryOf({ id, title, lineage }: DocsNode, store: Pick<DocumentationStore, 'content'>): DocsSearchEntry {
  const snippets = store.content(id);
  const summary = summaryOf(snippets[0]?.content ?? '');
  const texts = snippets.map(({ content, metadata }) => `${metadata.title} ${plainText(content)}`);
  return {
    id,
    title,
    meta: lineage.join(' / ') || 'Documentation',
    excerpt: shorten(summary, excerptLength),
    titleSearch: normalise(title),
    keySearch: normalise(id),
    summarySearch: normalise(summary),
    sectionTitles: snippets.map(({ metadata }) => normalise(metadata.title)),
    searchText: normalise([title, id, ...lineage, ...texts].join(' ')),
  };
}

function similarity(one: string, other: string): number {
  const length = Math.max(one.length, other.length);
  return length === 0 ? 0 : (100 * (length - levenshtein(one, other))) / length;
}

/** The best first. */
export function findGuides(index: ReadonlyMap<string, DocsSearchEntry>, text: string): DocsSearchEntry[] {
  const query = normalise(text).replace(questionStart, '');
  if (!query) return [];
  return Array.from(index.values(), (entry) => ({ entry, score: scoreOf(entry, query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.entry.title.length - b.entry.title.length)
    .slice(0, mostResults)
    .map(({ entry }) => entry);
}

function scoreOf({ titleSearch, keySearch, summarySearch, sectionTitles, searchText }: DocsSearchEntry, query: string): number {
  const isShort = query.length < 3;
  const titleWords = titleSearch.split(' ');
  const words = searchText.split(' ');
  const isTitleStart = titleSearch.startsWith(query);
  const isSectionStart = sectionTitles.some((title) => title.startsWith(query));
  const inSummary = summarySearch.includes(query);

  let points = 0;
  const add = (worth: number, holds: boolean) => (points += holds ? worth : 0);
  add(220, titleSearch === query);
  add(120, isTitleStart);
  add(74, !isTitleStart && titleSearch.includes(query));
  add(54, keySearch.includes(query));
  add(48, isSectionStart);
  add(30, !isSectionStart && sectionTitles.some((title) => title.includes(query)));
  add(26, !isShort && inSummary);
  add(18, !isShort && !inSummary && searchText.includes(query));
  for (const term of query.split(' ')) {
    const isWord = words.includes(term);
    add(18, titleWords.some((word) => word.startsWith(term)));
    add(14, isWord);
    add(8, !isWord && words.some((word) => word.startsWith(term)));
  }
  const closest = Math.max(...[titleSearch, keySearch, ...sectionTitles].map((name) => similarity(query, name)));
  return points > 0 || (!isShort && closest >= similarEnough) ? points + closest : 0;
}
