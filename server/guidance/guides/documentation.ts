import { buildNumber } from '#server/core/buildNumber';
import type { Field } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { publish } from './publication';
import { guides } from './texts/guides';

const mostAtOnce = 25;

export const documentation: Field = {
  name: 'documentation',
  migrations: [],
  routes(routes) {
    // A number kept with the data could fall, and pages refuse older guides.
    const { etag, manifest, snippets } = publish(guides, buildNumber);
    routes.open('GET /api/docs/manifest', (_sent, request, reply) => {
      reply.header('etag', etag);
      // Such a reply travels without its body.
      if (request.headers['if-none-match'] === etag) reply.code(304);
      return { manifest };
    });
    routes.open('GET /api/docs/snippets', ({ query }) => {
      const ids = (query.get('ids') ?? '').split(',');
      const found = ids.map((id) => snippets.get(id)).filter((snippet) => snippet !== undefined);
      if (ids.length > mostAtOnce || found.length < ids.length) throw new Refusal('These guides have changed. Please refresh them.');
      return { snippets: found };
    });
  },
};
