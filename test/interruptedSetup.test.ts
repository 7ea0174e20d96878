import { fork } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { addSession } from '#server/accounts/sessions';
import { addUser } from '#server/accounts/users';
import { openLumetoServer } from '#server/lumetoServer';

const SETUP = {
  region: 'United Kingdom',
  baseline: '1000.00',
  reserve: '50.00',
  cards: { DEBIT: ['Monzo'], CREDIT: ['Amex'] },
  bankMappings: [],
};
const MOMENTS = 32;

test('a server that dies during the first set-up leaves all of it or nothing, and the next try completes it', async () => {
  const folder = mkdtempSync(join(import.meta.dirname, '../node_modules/.interrupted-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const open = (file: string) => openLumetoServer({ databaseFile: join(folder, file), dataFolder: folder, secret: Buffer.alloc(32) });
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: join(import.meta.dirname, 'programs/interruptedSetup.ts'), outDir: join(folder, 'program'), target: 'node20' },
  });

  const first = open('first.db');
  const user = addUser(first.context, { username: 'ada', email: 'ada@example.org', passwordHash: '', emailVerified: true });
  const { token, session } = addSession(first.context, user.id);
  first.context.days.note(user.id);
  await first.close();
  const headers = { cookie: `lumeto_auth=${token}`, 'x-csrf-token': session.csrfToken };
  const request = { method: 'POST' as const, url: '/onboarded', headers, payload: SETUP };

  const left = await Promise.all(
    Array.from({ length: MOMENTS }, async (_, index) => {
      const file = `moment-${index + 1}.db`;
      copyFileSync(join(folder, 'first.db'), join(folder, file));
      const env = { ...process.env, DATABASE: join(folder, file), REQUEST: JSON.stringify(request), STEP: String(index + 1) };
      expect(await once(fork(join(folder, 'program/interruptedSetup.js'), { env }), 'exit')).toEqual([null, 'SIGKILL']);

      const server = open(file);
      const read = async (url: string) => (await server.server.inject({ url, headers })).json();
      const before = [
        (await read('/api/transactions/bootstrap')).transaction,
        (await read('/restEasy/engine')).entries,
        (await read('/api/cards')).cards.DEBIT,
      ];
      expect((await server.server.inject(request)).json()).toMatchObject({ success: true, hasOnboarded: true });
      expect((await read('/api/transactions/bootstrap')).transaction).toHaveLength(1);
      expect((await read('/api/financial/summary')).disposable).toBe(950);
      await server.close();
      return before.map((list) => list.length).join();
    }),
  );
  expect(new Set(left)).toEqual(new Set(['0,0,0', '1,1,1']));
});
