import { BUG_REPORT_LIMITS } from '#domain/bugReports';
import { findUser, type User } from '#server/accounts/users';
import type { Field } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { tellMakers } from './tellMakers';

/** What users tell of faults, with what the page knows about its own state. */
export const bugReports: Field = {
  name: 'bugReports',
  migrations: [
    {
      name: 'bug-reports-1',
      sql: `CREATE TABLE bug_reports (
              id INTEGER PRIMARY KEY,
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              title TEXT NOT NULL,
              body TEXT NOT NULL,
              diagnostics TEXT NOT NULL,
              sent_at TEXT NOT NULL
            ) STRICT;
            CREATE INDEX bug_reports_by_user ON bug_reports (user_id);`,
    },
  ],
  routes(routes, context) {
    const { store, now } = context;
    routes.task('POST /insert/bug-report', async ({ user, body }) => {
      const [title, text] = [textOf(body.title).trim(), textOf(body.body).trim()];
      if (!title || !text) throw new Refusal('Add both a title and a message before sending your report.');
      const diagnostics = JSON.stringify(recordOf(body.diagnostics));
      if (
        title.length > BUG_REPORT_LIMITS.title ||
        text.length > BUG_REPORT_LIMITS.body ||
        diagnostics.length > BUG_REPORT_LIMITS.diagnostics
      )
        throw new Refusal('This report is too long. Shorten it and send it again.');
      // The answer to the first may have been lost: the same words are the same report.
      if (store.prepare('SELECT 1 FROM bug_reports WHERE user_id = ? AND title = ? AND body = ?').get(user.id, title, text)) return {};
      const answer = await tellMakers(context, findUser(context, user) as User, `Bug report: ${title}`, `${text}\n\n${diagnostics}`);
      store
        .prepare('INSERT INTO bug_reports (user_id, title, body, diagnostics, sent_at) VALUES (?, ?, ?, ?, ?)')
        .run(user.id, title, text, diagnostics, now().toISOString());
      return answer;
    });
  },
};
