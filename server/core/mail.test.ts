import { mkdtempSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { outboxMail } from './mail';

test('without a mail server a code is found in a private file, and nowhere in what the server prints', async () => {
  const printed = [vi.spyOn(console, 'log').mockReturnValue(), vi.spyOn(console, 'error').mockReturnValue()];
  const folder = join(mkdtempSync(join(tmpdir(), 'lumeto-outbox-')), 'outbox');
  const app = openTestApp({ verifiesEmail: true, mail: outboxMail(folder, (file) => console.log(`A message waits in ${file}`)) });
  const payload = { username: 'ada', email: 'ada@example.org', password: 'Countess1815', hwid: '' };
  await app.server.inject({ method: 'POST', url: '/create', payload });
  await expect.poll(() => printed[0]?.mock.calls.length).toBe(1);
  const [line = ''] = printed[0]?.mock.calls[0] ?? [];
  const file = String(line).replace('A message waits in ', '');
  const code = /^\d{5}$/m.exec(readFileSync(file, 'utf8'))?.[0] ?? '';
  expect(statSync(file).mode & 0o077).toBe(0);
  expect(JSON.stringify(printed.map((spy) => spy.mock.calls.map(([text]) => String(text).replace(/[\d-]+T[\d.Z-]+/, ''))))).not.toContain(
    code,
  );
  expect((await app.server.inject({ method: 'POST', url: '/verify-email', payload: { ...payload, code } })).json()).toMatchObject({
    success: true,
  });
  printed.forEach((spy) => spy.mockRestore());
});

test('messages to and from somebody who has left are removed, and no others', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'lumeto-outbox-')), 'outbox');
  const mail = outboxMail(folder, () => {});
  await mail.forget!('ada@example.org');
  for (const to of ['ada@example.org', 'ada@example.org.uk', 'ada@example.org'])
    await mail.send({ to, subject: 'Your May', text: 'To: you' });
  await mail.send({ to: 'support@example.org', replyTo: 'ada@example.org', subject: 'Totals', text: 'They jump.' });
  await mail.forget!('ada@example.org');
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8').split('\n')[0])).toEqual(['To: ada@example.org.uk']);
});
