import type { DocsManifest, DocsSnippet } from '../documentation';
import type { ReleaseHistory } from '../releaseNotes';
import { form, type RouteTable } from './route';

export const guidance = {
  'GET /api/content/whats-new': { answers: form<{ document: ReleaseHistory }>() },

  'GET /api/docs/manifest': { query: form<{ platform: string }>(), answers: form<{ manifest: DocsManifest }>() },
  'GET /api/docs/snippets': {
    query: form<{ release: string; platform: string; ids: string }>(),
    answers: form<{ snippets: DocsSnippet[] }>(),
  },
  'GET /api/docs/snippets/{snippetId}/{revision}': { isComing: true },

  'GET /api/product-tour': { isComing: true },
  'POST /api/product-tour/query': { isComing: true, isQuery: true },

  'GET /api/services/nager/public-holidays/{year}/{country}': { isComing: true },
} satisfies RouteTable;
