/*
 * Runs the store against a publisher in memory that stands in for the API client and records what
 * it is asked. Each test publishes guides, refreshes a store and compares its texts and the
 * requests made. A new store on the same publisher plays the part of a later visit, since the two
 * share nothing but the publisher and the copy in localStorage.
 */
import { beforeEach, expect, test } from 'vitest';
import type { DocsManifest, DocsSnippet } from '#domain/documentation';
import { DocumentationApiClient } from './documentationApiClient';
import { DocumentationStore } from './documentationStore';

/**
 * Pads the number to twelve digits, so 1 ends in 000000000001 and the id has the form of a UUID.
 */
const idOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;

/** A server whose guides can be changed, spoilt and taken away. */
class Publisher extends DocumentationApiClient {
  /**
   * The requests in their order; the tests slice off those that they have already checked.
   */
  asked: string[] = [];
  manifest!: DocsManifest;
  private snippets = new Map<string, DocsSnippet>();

  async publish(revision: number, ...texts: string[]): Promise<void> {
    this.snippets = new Map();
    for (const [index, content] of texts.entries()) {
      // The hash has to be made just as the store makes it, or even undamaged snippets would be
      // refused.
      const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(content)));
      const hash = `sha256:${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
      const metadata = { title: 'Part', updatedAt: '2026-12-30T12:00:00Z' };
      this.snippets.set(idOf(index), { id: idOf(index), revision: 1, hash, type: 'html', content, metadata });
    }
    const snippetIndex = Object.fromEntries(Array.from(this.snippets, ([id, { hash }]) => [id, { revision: 1, hash }]));
    const topics = [{ id: 'loans', title: 'Loans', content: [...this.snippets.keys()] }];
    const sections = [{ id: 'planning', title: 'Planning', platforms: ['Client' as const], topics }];
    this.manifest = { metadata: { schemaVersion: 1, revision }, sections, snippetIndex };
  }

  spoil(number: number): void {
    // Changes the content but not its hash, so that the two no longer agree.
    this.snippets.get(idOf(number))!.content += '!';
  }

  override async getManifest(etag = '') {
    const own = `"${this.manifest.metadata.revision}"`;
    this.asked.push(`manifest ${etag}`);
    // The ETag is the revision in quotes. A request that names the current one gets 304 and no
    // body.
    if (etag === own) return { status: 304, etag: own, body: null };
    // Clones keep the publisher's objects apart from those in the store, so spoiling one here
    // can't alter what was already delivered.
    return { status: 200, etag: own, body: { success: true, manifest: structuredClone(this.manifest) } };
  }

  override async getSnippets(_release: number, ids: readonly string[]) {
    this.asked.push(`${ids.length} snippets`);
    return { status: 200, etag: '', body: { success: true, snippets: ids.map((id) => structuredClone(this.snippets.get(id)!)) } };
  }
}

let publisher: Publisher;
const textsOf = (store: DocumentationStore) => store.content('loans').map(({ content }) => content);

beforeEach(async () => {
  // The copy outlives a store, so without this a test would begin with the guides of the one
  // before.
  localStorage.clear();
  publisher = new Publisher();
  await publisher.publish(2, '<p>Owe</p>', '<p>Pay</p>');
});

test('keeps what it has, and fetches only what has changed', async () => {
  const store = new DocumentationStore(publisher);
  await store.refresh();
  expect(store.get('loans')).toMatchObject({ parent: 'planning', lineage: ['Planning'], platforms: ['Client'] });
  await store.refresh();
  expect(publisher.asked, 'nobody asks twice a minute').toEqual(['manifest ', '2 snippets']);

  await publisher.publish(3, '<p>Owe</p>', '<p>Pay back</p>');
  // This store knows the first publication only from the copy. The text about owing has kept its
  // revision and hash, so one snippet is left to fetch.
  const later = new DocumentationStore(publisher);
  await later.refresh();
  expect(textsOf(later)).toEqual(['<p>Owe</p>', '<p>Pay back</p>']);
  expect(publisher.asked.slice(2)).toEqual(['manifest "2"', '1 snippets']);

  // Part of the copy is gone: the server says that nothing is new, and still gives what is missing.
  localStorage.removeItem(Object.keys(localStorage).find((key) => key.includes('.snippet.'))!);
  const last = new DocumentationStore(publisher);
  await last.refresh();
  // The saved manifest and ETag are still there, which is why the answer can be 304 while a
  // snippet has to be downloaded.
  expect([textsOf(last).length, ...publisher.asked.slice(4)]).toEqual([2, 'manifest "3"', '1 snippets']);
});

// The three fail at different points: the damaged one after its download, the older one when
// revisions are compared, and the malformed one when the manifest is validated.
test.each([
  ['damaged', () => publisher.publish(3, '<p>New</p>').then(() => publisher.spoil(0)), 'Documentation failed its integrity check. Please retry.'],
  [
    'older',
    () => publisher.publish(1, '<p>Old</p>'),
    'An older documentation publication was received. Your saved copy is still available.',
  ],
  [
    'malformed',
    () => publisher.publish(3, '<p>New</p>').then(() => Object.assign(publisher.manifest.sections[0]!, { id: '1' })),
    'Invalid documentation page.',
  ],
])('a publication that is %s leaves the last good one alone, here and in the copy', async (_how, publish, message) => {
  const store = new DocumentationStore(publisher);
  await store.refresh();
  await publish();
  // Forced, because the first refresh has just succeeded and the minute of rest would skip the
  // request.
  await store.refresh(true);
  expect([store.error, textsOf(store)]).toEqual([message, ['<p>Owe</p>', '<p>Pay</p>']]);

  // With no answer from the server, whatever this store shows must come from the copy.
  publisher.getManifest = () => Promise.reject(new Error('No way to the server.'));
  const offline = new DocumentationStore(publisher);
  await offline.refresh();
  expect([offline.error, textsOf(offline)]).toEqual(['No way to the server.', ['<p>Owe</p>', '<p>Pay</p>']]);
});
