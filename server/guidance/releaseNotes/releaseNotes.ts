import type { ReleaseHistory } from '#domain/releaseNotes';
import type { Field } from '#server/core/context';
import { releases } from './releases';

export const releaseNotes: Field = {
  name: 'releaseNotes',
  migrations: [],
  routes({ server }) {
    const document: ReleaseHistory = { schemaVersion: 1, entries: releases };
    server.get('/api/content/whats-new', () => ({ success: true, document }));
  },
};
