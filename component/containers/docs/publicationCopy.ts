import { getStored, localStore, removeStored, tryStored } from '#core/state/storage';
import type { DocsIndexEntry, DocsManifest, DocsSnippet } from '#domain/documentation';

/** The guides as the workspace's store keeps them, for when the server can't deliver them. */
export class PublicationCopy {
  constructor(private readonly prefix: string) {}

  /** As it was saved, unchecked. Throws when it can't be read. */
  readActive(): { manifest: unknown; etag?: unknown } | null {
    return JSON.parse(getStored(`${this.prefix}active`) ?? 'null');
  }

  readSnippet(id: string, entry: DocsIndexEntry): unknown {
    try {
      return JSON.parse(getStored(this.key(id, entry)) ?? 'null');
    } catch {
      return null;
    }
  }

  /** The copy before it stays whole until the new one is. */
  save(manifest: DocsManifest, snippets: ReadonlyMap<string, DocsSnippet>, etag: string): void {
    const written = new Set<string>();
    for (const [id, entry] of Object.entries(manifest.snippetIndex)) {
      written.add(this.key(id, entry));
      if (!write(this.key(id, entry), JSON.stringify(snippets.get(id)))) return;
    }
    if (write(`${this.prefix}active`, JSON.stringify({ manifest, etag }))) this.removeOthers(written);
  }

  private removeOthers(written: ReadonlySet<string>): void {
    const store = localStore();
    const keys = Array.from({ length: store.length }, (_, position) => store.key(position)!);
    for (const key of keys) if (key.startsWith(`${this.prefix}snippet.`) && !written.has(key)) removeStored(key);
  }

  private key(id: string, { revision, hash }: DocsIndexEntry): string {
    return `${this.prefix}snippet.${id}.${revision}.${hash}`;
  }
}

function write(key: string, value: string): boolean {
  const before = getStored(key);
  if (before === value || tryStored(key, value)) return true;
  if (before !== null) tryStored(key, before);
  return false;
}
