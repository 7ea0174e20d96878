import { dayOf, daysBetween } from '#domain/dates';
import type { AppReview } from '#domain/reviews';
import { REVIEW_LIMITS } from '#domain/reviews';
import { findUser, type User } from '#server/accounts/users';
import { readConfig } from '#server/config/config';
import type { Field, ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { tellMakers } from './tellMakers';

/**
 * Nobody is asked for an opinion on what they hardly know, nor every evening. A day more than a week makes it another weekday each time:
 * many look in on some weekdays only.
 */
const DAYS_BETWEEN_PROMPTS = 8;

/** What users write about the application, to be published under no name. */
export const reviews: Field = {
  name: 'reviews',
  migrations: [
    {
      name: 'reviews-1',
      sql: `CREATE TABLE reviews (
              user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
              title TEXT NOT NULL,
              body TEXT NOT NULL,
              rating INTEGER NOT NULL,
              status TEXT NOT NULL,
              written_at TEXT NOT NULL
            ) STRICT;`,
    },
  ],
  routes(routes, context) {
    const { store, now } = context;
    const readReview = (userId: number) =>
      (store.prepare('SELECT title, body, rating, status FROM reviews WHERE user_id = ?').get(userId) as AppReview | undefined) ?? null;

    routes.read('GET /api/reviews/mine', ({ user }) => {
      const review = readReview(user.id);
      return { review, shouldPrompt: review === null && isReadyForPrompt(context, findUser(context, user) as User) };
    });

    routes.task('POST /api/reviews/mine', async ({ user, body }) => {
      const [title, text] = [textOf(body.title).trim(), textOf(body.body).trim()];
      if (!title || title.length > REVIEW_LIMITS.title || !text || text.length > REVIEW_LIMITS.body)
        throw new Refusal('Add a title and a review of up to 4,000 characters.');
      const rating = Number(body.rating);
      if (!Number.isInteger(rating) || rating < 1 || rating > 5) throw new Refusal('Choose between one and five stars.');
      if (body.consentToPublish !== true) throw new Refusal('A review can only be saved when it may be published.');
      const subject = `Review: ${title}`;
      const answer = await tellMakers(context, findUser(context, user) as User, subject, `${rating} of 5 stars\n\n${text}`);
      store
        .prepare(`INSERT OR REPLACE INTO reviews (user_id, title, body, rating, status, written_at) VALUES (?, ?, ?, ?, 'pending', ?)`)
        .run(user.id, title, text, rating, now().toISOString());
      return { ...answer, review: { status: 'pending' } };
    });
  },
};

function isReadyForPrompt(context: ServerContext, user: User): boolean {
  const days = daysBetween(dayOf(new Date(user.createdAt)), dayOf(context.now()));
  const isDismissed = readConfig(context.store, user.id).notifications?.reviewPromptDismissed === true;
  return user.hasOnboarded && !isDismissed && days > 0 && days % DAYS_BETWEEN_PROMPTS === 0;
}
