import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { contract } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { authenticate } from './accounts/sessions';
import { buildApp } from './core/app';
import type { Field } from './core/context';
import { fields } from './fields';

/** Pages and pictures that people's browsers ask for. */
const forBrowsers = /^\/(?:ais|brokerages|consent|gc-prd-institution_icons-production|legal|merchants)\//;

test('the server serves the whole contract but for what is marked, and nothing else', async () => {
  const served: string[] = [];
  const listener: Field = {
    name: 'listener',
    migrations: [],
    routes({ server }) {
      server.addHook('onRoute', ({ method, url }) => {
        if (method !== 'HEAD' && !forBrowsers.test(url)) served.push(`${String(method)} ${url.replaceAll(/:(\w+)/g, '{$1}')}`);
      });
    },
  };
  const app = buildApp({ fields: [listener, ...fields], authenticate, databaseFile: ':memory:', dataFolder: tmpdir() });
  await app.close();
  const promised = Object.entries<Route>(contract).filter(([, { isUnserved }]) => !isUnserved);
  expect(served.sort()).toEqual(promised.map(([name]) => name).sort());
});
