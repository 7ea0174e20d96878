/*
 * Keeps the published guides in memory, in step with the server and with a saved copy. The first
 * refresh reads the copy, then asks for the manifest, collects the snippets that still fit it and
 * downloads the rest. Only when all of them are proven are the copy, the ETag and the visible
 * state replaced, so a failure on the way leaves the guides as they were. Listeners hear when a
 * refresh starts, when it ends and when new guides take effect.
 */
import {
  docsPlatforms,
  type DocsIndexEntry,
  type DocsManifest,
  type DocsPage,
  type DocsPlatform,
  type DocsSnippet,
} from '#domain/documentation';
import { validateManifest } from '#domain/documentationRules';
import { isRecord } from '#domain/json';
import { DocumentationApiClient } from './documentationApiClient';
import { PublicationCopy } from './publicationCopy';

export interface DocsNode extends DocsPage {
  header: string;
  /** What the context menu calls it, where that isn't its title. */
  previewLabel?: string;
  parent: string | null;
  /** The titles above it, from the top down. */
  lineage: readonly string[];
  platforms: readonly DocsPlatform[];
}

type Snippets = ReadonlyMap<string, DocsSnippet>;

/**
 * The most snippets in one request: 60 missing ones are fetched as 25, 25 and 10.
 */
const batchSize = 25;
const restMs = 60_000;
/**
 * Counted in UTF-8 bytes, so a text with many accents reaches the limit with fewer characters.
 */
const mostBytes = 65_536;
const mostTitle = 160;
const unavailable = 'Documentation is temporarily unavailable.';

async function digest(text: string): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  // Padding keeps the leading zero of small bytes: 10 becomes "0a", not "a".
  return `sha256:${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** The guides, from the server or from the last good copy. What isn't whole and proven never takes the place of that copy. */
export class DocumentationStore {
  manifest: DocsManifest | null = null;
  /** Every guide after the one above it. */
  nodes = new Map<string, DocsNode>();
  /** Why the last look for news failed. */
  error = '';
  /**
   * The refresh under way, which later callers join, or null.
   */
  pending: Promise<void> | null = null;
  /**
   * The manifest that the ETag belongs to. It may be known before its snippets are complete, and
   * so before it is shown.
   */
  private candidate: DocsManifest | null = null;
  private etag = '';
  private snippets: Snippets = new Map();
  private lastChecked = 0;
  private initialised: Promise<void> | null = null;
  private readonly listeners = new Set<() => void>();
  private readonly copy: PublicationCopy;

  constructor(
    private readonly service = new DocumentationApiClient(),
    private readonly platform: DocsPlatform = 'Client',
  ) {
    // The origin and the platform are part of the prefix, so that their copies don't mix.
    this.copy = new PublicationCopy(`documentation.v1.${encodeURIComponent(service.origin)}.${platform}.`);
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  get(id: string): DocsNode | null {
    return this.nodes.get(id) ?? null;
  }

  content(id: string): DocsSnippet[] {
    const node = this.get(id);
    // A page with an intro gives that, another its content. An unknown id gives an empty list.
    const ids = node?.intro ?? node?.content ?? [];
    return ids.map((each) => this.snippets.get(each)).filter((snippet) => snippet !== undefined);
  }

  /** Never rejects. Unless forced, it leaves the server alone for a minute after a success. */
  async refresh(isForced = false): Promise<void> {
    // Keeping the promise means that the copy is read once, however many callers arrive.
    this.initialised ??= this.readCopy();
    await this.initialised;
    // Several callers may wait for the copy together. Nothing is awaited between this check and
    // setting pending, so only the first starts a request.
    if (this.pending) return this.pending;
    // A failure doesn't move lastChecked, so it never starts a new minute of rest.
    if (!isForced && this.lastChecked && Date.now() - this.lastChecked < restMs) return;
    this.pending = this.synchronise()
      .catch((failure: unknown) => {
        this.error = (failure instanceof Error && failure.message) || unavailable;
      })
      .finally(() => {
        this.pending = null;
        this.notify();
      });
    const { pending } = this;
    // Told now too, so that listeners can show that a refresh is running.
    this.notify();
    return pending;
  }

  private notify(): void {
    for (const listener of this.listeners) listener();
  }

  private async readCopy(): Promise<void> {
    try {
      const saved = this.copy.readActive();
      if (!saved) return;
      const manifest = validateManifest(saved.manifest, this.platform);
      // Set before the snippets are checked: if some are missing, a 304 can still be answered with
      // this manifest.
      this.candidate = manifest;
      this.etag = typeof saved.etag === 'string' ? saved.etag : '';
      const { held, missing } = await this.collect(manifest);
      // An incomplete copy isn't shown; synchronise fetches what it lacks.
      if (missing.length === 0) this.activate(manifest, held);
    } catch {
      // A copy that can't be read counts as none. The ETag must go with it, or the server could
      // answer 304 about a manifest that isn't here.
      this.candidate = null;
      this.etag = '';
    }
  }

  private async synchronise(): Promise<void> {
    const { status, etag, body } = await this.service.getManifest(this.etag, this.platform);
    if (status !== 304 && !(status === 200 && body?.success)) throw new Error(body?.message || unavailable);
    // A 304 has no body, so the manifest already known stands in and is validated like a new one.
    const manifest = validateManifest(status === 304 ? this.candidate : body?.manifest, this.platform);
    // The same revision passes, as after a 304. With 2 on show, 1 is refused.
    if (this.manifest && manifest.metadata.revision < this.manifest.metadata.revision)
      throw new Error('An older documentation publication was received. Your saved copy is still available.');

    const { held, missing } = await this.collect(manifest);
    for (let start = 0; start < missing.length; start += batchSize) {
      const batch = missing.slice(start, start + batchSize);
      for (const snippet of await this.download(manifest, batch)) held.set(snippet.id, snippet);
    }
    // Taken only after the downloads. Earlier, a failed download would leave an ETag whose
    // manifest was never kept, and the next 304 would refer to the wrong one.
    this.etag = etag || this.etag;
    this.copy.save(manifest, held, this.etag);
    this.error = '';
    this.lastChecked = Date.now();
    this.activate(manifest, held);
  }

  /** What is here already, proven again, and the ids of what isn't. */
  private async collect({ snippetIndex }: DocsManifest): Promise<{ held: Map<string, DocsSnippet>; missing: string[] }> {
    const held = new Map<string, DocsSnippet>();
    const missing: string[] = [];
    for (const [id, entry] of Object.entries(snippetIndex)) {
      // What is in memory comes first, and the copy is read only if that doesn't fit. Both are
      // held against the given index, so unchanged snippets carry over to a new publication.
      const snippet = (await prove(this.snippets.get(id), id, entry)) ?? (await prove(this.copy.readSnippet(id, entry), id, entry));
      if (snippet) held.set(id, snippet);
      else missing.push(id);
    }
    return { held, missing };
  }

  private async download({ metadata, snippetIndex }: DocsManifest, ids: readonly string[]): Promise<DocsSnippet[]> {
    const { status, body } = await this.service.getSnippets(metadata.revision, ids, this.platform);
    const snippets: unknown = status === 200 && body?.success ? body.snippets : null;
    if (!Array.isArray(snippets) || snippets.length !== ids.length)
      throw new Error('Some documentation could not be downloaded. Please retry.');
    const awaited = new Set(ids);
    for (const snippet of snippets) {
      const id = String(snippet?.id);
      // Deleting fails for an id that wasn't asked for or came twice. As the number is right too,
      // each id must have come exactly once.
      if (!awaited.delete(id) || !(await prove(snippet, id, snippetIndex[id]!)))
        throw new Error('Documentation failed its integrity check. Please retry.');
    }
    return snippets;
  }

  /**
   * Nothing is awaited in here, so listeners find the manifest, the snippets and the nodes already
   * matching.
   */
  private activate(manifest: DocsManifest, snippets: Snippets): void {
    this.manifest = manifest;
    this.candidate = manifest;
    this.snippets = snippets;
    this.nodes = new Map();
    this.addNodes(manifest.sections, null);
    this.notify();
  }

  private addNodes(pages: readonly DocsPage[], parent: DocsNode | null): void {
    for (const page of pages) {
      // Settings come down the tree: under Planning, Loans gets the lineage ["Planning"] and,
      // having no platforms of its own, those of its parent.
      const node: DocsNode = {
        ...page,
        header: page.title,
        parent: parent?.id ?? null,
        lineage: parent ? [...parent.lineage, parent.title] : [],
        platforms: page.platforms ?? parent?.platforms ?? docsPlatforms,
      };
      this.nodes.set(page.id, node);
      this.addNodes(page.topics ?? [], node);
    }
  }
}

/** The snippet if it is the one that the index names, to the letter. */
async function prove(snippet: unknown, id: string, { revision, hash }: DocsIndexEntry): Promise<DocsSnippet | null> {
  // These comparisons are cheap and spare most mismatches the hashing below.
  if (!isRecord(snippet) || snippet.id !== id || snippet.revision !== revision || snippet.hash !== hash) return null;
  const { type, content, metadata } = snippet;
  if (type !== 'html' || typeof content !== 'string' || new TextEncoder().encode(content).length > mostBytes) return null;
  const { title, updatedAt } = isRecord(metadata) ? metadata : {};
  if (typeof title !== 'string' || title.length > mostTitle) return null;
  if (typeof updatedAt !== 'string' || Number.isNaN(Date.parse(updatedAt))) return null;
  // The hash field alone shows only what the snippet claims. A content with one character added
  // still carries the right field but fails here.
  return (await digest(content)) === hash ? (snippet as unknown as DocsSnippet) : null;
}

/**
 * Importers share this one, and with it the guides, the listeners and the refresh under way.
 */
export const documentationStore = new DocumentationStore();
