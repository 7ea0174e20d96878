import type { DocsManifest, DocsSnippet } from '../documentation';
import type { TourQuery, TourSnapshot } from '../productTour';
import type { ReleaseHistory } from '../releaseNotes';
import type { ApiReply } from '../reply';
import { form, type RouteTable } from './route';

export const guidance = {
  'GET /api/content/whats-new': { answers: form<{ document: ReleaseHistory }>() },

  'GET /api/docs/manifest': { query: form<{ platform: string }>(), answers: form<{ manifest: DocsManifest }>() },
  'GET /api/docs/snippets': {
    query: form<{ release: string; platform: string; ids: string }>(),
    answers: form<{ snippets: DocsSnippet[] }>(),
  },
  'GET /api/docs/snippets/{snippetId}/{revision}': { isUnserved: true },

  'GET /api/product-tour': { answers: form<{ tour: TourSnapshot }>() },
  /** `result` is the whole reply of the route that the operation stands for. */
  'POST /api/product-tour/query': { isQuery: true, body: form<TourQuery>(), answers: form<{ result: ApiReply }>() },

  'GET /api/services/nager/public-holidays/{year}/{country}': { isUnserved: true },
} satisfies RouteTable;
