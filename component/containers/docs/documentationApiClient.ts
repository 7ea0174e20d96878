import { ApiClient } from '#core/service/apiClient';
import { Endpoints } from '#core/service/endpoints';
import type { DocsManifest, DocsPlatform, DocsSnippet } from '#domain/documentation';

const patienceMs = 15_000;

/** Asks for guides, which are the same for everybody: nothing tells who reads them. */
export class DocumentationApiClient extends ApiClient {
  readonly origin = Endpoints.URL('/api/docs');

  /** Without a body (304) when the guides are still those that the ETag names. */
  getManifest(etag = '', platform: DocsPlatform = 'Client') {
    const address = `${this.origin}/manifest?platform=${encodeURIComponent(platform)}`;
    return this.read<{ manifest: DocsManifest }>(address, etag ? { 'If-None-Match': etag } : {}, 'no-cache');
  }

  getSnippets(release: number, ids: readonly string[], platform: DocsPlatform = 'Client') {
    const query = new URLSearchParams({ release: String(release), platform, ids: ids.join(',') });
    return this.read<{ snippets: DocsSnippet[] }>(`${this.origin}/snippets?${query}`);
  }

  private read<Fields>(address: string, headers: Record<string, string> = {}, cache?: RequestCache) {
    const signal = AbortSignal.timeout(patienceMs);
    const manner = { withAuth: false, credentials: 'omit', responseMetadata: true, ...(cache ? { cache } : {}) } as const;
    return this.fetcher<Fields>(address, { ...manner, headers: { Accept: 'application/json', ...headers }, signal });
  }
}
