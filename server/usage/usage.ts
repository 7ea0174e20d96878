import { createHmac } from 'node:crypto';
import { isRecord } from '#domain/json';
import type { Field, ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { isSameText } from '#server/core/secrets';
import { DAY_MS, MINUTE, secondsNow } from '#server/core/time';

const TOKEN_SECONDS = 5 * MINUTE;
const MOST_EVENTS = 50;
const KEPT_DAYS = 90;

/** What the application tells about its use; the token says only that a signed-in user's application sends it. */
export const usage: Field = {
  name: 'usage',
  migrations: [
    {
      name: 'usage-1',
      sql: `CREATE TABLE usage_events (
              event_id TEXT PRIMARY KEY,
              received_at TEXT NOT NULL,
              event TEXT NOT NULL
            ) STRICT, WITHOUT ROWID;`,
    },
  ],
  routes(routes, context) {
    routes.query('/qem/ingestion-token', () => ({ token: signToken(context), expiresIn: TOKEN_SECONDS }));

    routes.server.post('/qem/events/batch', (request, reply) => {
      const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1] ?? '';
      if (!isToken(context, token)) return reply.code(401).send({ success: false, message: 'Unauthorized' });
      const events = isRecord(request.body) && Array.isArray(request.body.events) ? request.body.events.filter(isRecord) : [];
      if (events.length === 0 || events.length > MOST_EVENTS)
        return reply.code(400).send({ success: false, message: 'Send 1 to 50 events.' });
      const now = context.now();
      const oldest = new Date(now.getTime() - KEPT_DAYS * DAY_MS).toISOString();
      context.store.transaction(() => {
        const keep = context.store.prepare('INSERT OR IGNORE INTO usage_events (event_id, received_at, event) VALUES (?, ?, ?)');
        for (const event of events) if (textOf(event.event_id)) keep.run(event.event_id, now.toISOString(), JSON.stringify(event));
        context.store.prepare('DELETE FROM usage_events WHERE received_at < ?').run(oldest);
      })();
      return reply.send({ success: true });
    });
  },
};

function signToken(context: ServerContext): string {
  const expiresAt = secondsNow(context) + TOKEN_SECONDS;
  const content = [
    { alg: 'HS256', typ: 'JWT' },
    { aud: 'usage', exp: expiresAt },
  ]
    .map(encode)
    .join('.');
  return `${content}.${signatureOf(context, content)}`;
}

function isToken(context: ServerContext, token: string): boolean {
  const [header, payload = '', signature = ''] = token.split('.');
  if (!isSameText(signature, signatureOf(context, `${header}.${payload}`))) return false;
  const { exp } = JSON.parse(Buffer.from(payload, 'base64url').toString());
  return exp > context.now().getTime() / 1000;
}

function signatureOf({ secret }: ServerContext, content: string): string {
  return createHmac('sha256', secret).update(`usage ${content}`).digest('base64url');
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
