import { createHash } from 'node:crypto';
import type { DocsManifest, DocsPage, DocsSnippet } from '#domain/documentation';
import { validateManifest } from '#domain/documentationRules';
import type { Guide } from './guide';

interface Publication {
  etag: string;
  manifest: DocsManifest;
  snippets: ReadonlyMap<string, DocsSnippet>;
}

const digest = (text: string) => createHash('sha256').update(text).digest('hex');

/** A text keeps its id for as long as it stays the same, so pages fetch what has changed and nothing else. */
function idOf(title: string, content: string): string {
  const hex = digest(JSON.stringify([title, content]));
  return [hex.slice(0, 8), hex.slice(8, 12), `5${hex.slice(13, 16)}`, `8${hex.slice(17, 20)}`, hex.slice(20, 32)].join('-');
}

/** The words before the first heading under the guide's title, then a part for every heading. */
function partsOf({ title, text }: Guide): { title: string; content: string }[] {
  const [intro = '', ...sections] = text.split('<h2>');
  const parts = sections.map((section) => {
    const [heading = '', body = ''] = section.split('</h2>');
    return { title: heading, content: body };
  });
  return [{ title, content: intro }, ...parts].map((part) => ({ title: part.title, content: setText(part.content) }));
}

/** Keys that are pressed together stay on one line. */
function setText(markup: string): string {
  return markup.replace(/\s+/g, ' ').replaceAll('</kbd> <kbd>', '</kbd>&nbsp;<kbd>').trim();
}

/** Throws when a page would refuse it. `revision` never falls from one publication to the next. */
export function publish(guides: readonly Guide[], revision: number): Publication {
  const snippets = new Map<string, DocsSnippet>();
  const updatedAt = new Date(revision * 1000).toISOString();
  const keep = ({ title, content }: { title: string; content: string }): string => {
    const id = idOf(title, content);
    snippets.set(id, { id, revision: 1, hash: `sha256:${digest(content)}`, type: 'html', content, metadata: { title, updatedAt } });
    return id;
  };
  const pageOf = (guide: Guide): DocsPage => {
    const { id, title, topics } = guide;
    const texts = partsOf(guide).map(keep);
    return topics ? { id, title, intro: texts, topics: topics.map(pageOf) } : { id, title, content: texts };
  };
  const sections = guides.map((guide): DocsPage => ({ ...pageOf(guide), platforms: ['Client'] }));
  const snippetIndex = Object.fromEntries(Array.from(snippets, ([id, { hash, revision: own }]) => [id, { revision: own, hash }]));
  const manifest: DocsManifest = { metadata: { schemaVersion: 1, revision }, sections, snippetIndex };
  return { etag: `"${digest(JSON.stringify(manifest))}"`, manifest: validateManifest(manifest, 'Client'), snippets };
}
