import type { ReleaseHistory } from '#domain/releaseNotes';
import type { Field } from '#server/core/context';
import { releases } from './releases';

export const releaseNotes: Field = {
  name: 'releaseNotes',
  migrations: [],
  routes(routes) {
    const document: ReleaseHistory = { schemaVersion: 1, entries: releases };
    routes.open('GET /api/content/whats-new', () => ({ document }));
  },
};
