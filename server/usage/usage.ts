/*
 * Gives a signed-in user a short-lived token and takes batches of usage events from whoever
 * presents one. Deliveries are registered on the server itself instead of through `routes.query`,
 * so that handler works out the user from the token alone. It passes on the events it can read,
 * and `UsageEvents` decides which of them are stored.
 */
import { pathOf } from '#domain/api/contract';
import { isRecord } from '#domain/json';
import { QEM_BATCH_MAX_EVENTS, readQemEvent } from '#domain/usage';
import { isLeaving } from '#server/accounts/deletion';
import type { Field } from '#server/core/context';
import { signToken, TOKEN_SECONDS, userOfToken } from './token';
import { UsageEvents, usageMigrations } from './usageEvents';

/**
 * The server applies this while reading the body, so a larger batch gets 413 before the handler
 * looks at its token.
 */
const MAX_BATCH_BYTES = 40 * 1024;

/** What the application tells about its use, without cookies: a token stands for the signed-in user. */
export const usage: Field = {
  name: 'usage',
  migrations: usageMigrations,
  routes(routes, context) {
    const kept = new UsageEvents(context);
    routes.query('POST /qem/ingestion-token', ({ user }) => ({ token: signToken(context, user.id), expiresIn: TOKEN_SECONDS }));

    routes.server.post(pathOf('POST /qem/events/batch'), { bodyLimit: MAX_BATCH_BYTES }, (request, reply) => {
      const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1] ?? '';
      const userId = userOfToken(context, token);
      // A token stays valid for up to five minutes after its account is deleted, so a good
      // signature isn't enough.
      if (userId === null || isLeaving(context, userId)) return reply.code(401).send({ success: false, message: 'Unauthorized' });
      // A body of any other shape becomes an empty list and gets the 400 below.
      const events = isRecord(request.body) && Array.isArray(request.body.events) ? request.body.events : [];
      if (events.length === 0 || events.length > QEM_BATCH_MAX_EVENTS)
        return reply.code(400).send({ success: false, message: `Send 1 to ${QEM_BATCH_MAX_EVENTS} events.` });
      // What isn't kept counts as delivered too: it would only come again.
      kept.keep(
        userId,
        events.map(readQemEvent).filter((event) => event !== null),
      );
      return reply.send({ success: true });
    });
  },
};
