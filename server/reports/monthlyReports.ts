import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { repeat } from '#server/core/repeat';
import { readBudgetData } from '#server/planning/budgets';
import { completedMonths, isBeforeSignUp, type ReportData } from './facts';
import { completedAt, monthlyReport, periodOf } from './report';
import { readReportData } from './reportData';
import { sendReports } from './reportMails';

const LOOK_EVERY_MS = 3_600_000;
const FIRST_LOOK_MS = 60_000;

/** Looks back on each month that is over. `month` is year × 12 + month − 1. */
export const monthlyReports: Field = {
  name: 'monthlyReports',
  migrations: [
    {
      name: 'monthly-reports-1',
      sql: `CREATE TABLE monthly_reports (
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              month INTEGER NOT NULL,
              seen_at TEXT,
              mailed_at TEXT,
              PRIMARY KEY (user_id, month)
            ) STRICT, WITHOUT ROWID;`,
    },
  ],
  routes(routes, context) {
    const { store } = context;

    routes.read('GET /api/financial/monthly-report/months', ({ user }) => {
      const seen = readSeen(store, user.id);
      const createdAt = store.prepare('SELECT created_at FROM users WHERE id = ?').pluck().get(user.id) as string;
      const months = completedMonths({ budgets: readBudgetData(context, user.id) });
      return {
        reports: months.map((month) => ({
          ...periodOf(month),
          generatedAt: completedAt(month),
          seenAt: seen.get(month) ?? (isBeforeSignUp(month, createdAt) ? createdAt : null),
        })),
      };
    });

    routes.read('GET /api/financial/monthly-report', ({ user, query }) => {
      const data = readReportData(context, user.id);
      const month = readMonth(data, query.get('year'), query.get('month'));
      return { report: monthlyReport(data, month, readSeen(store, user.id).get(month) ?? null) };
    });

    routes.write('POST /api/financial/monthly-report/seen', ({ user, body }) => {
      const month = readMonth({ budgets: readBudgetData(context, user.id) }, body.year, body.month);
      return { seenAt: noteSeen(context, user.id, month) };
    });

    repeat(routes.server, LOOK_EVERY_MS, () => sendReports(context), FIRST_LOOK_MS);
  },
};

/** Gives when the report was first seen. */
export function noteSeen({ store, now }: ServerContext, userId: number, month: number): string {
  return store
    .prepare(
      `INSERT INTO monthly_reports (user_id, month, seen_at) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET seen_at = ifnull(seen_at, excluded.seen_at) RETURNING seen_at`,
    )
    .pluck()
    .get(userId, month, now().toISOString()) as string;
}

function readMonth(data: Pick<ReportData, 'budgets'>, year: unknown, month: unknown): number {
  const index = Number(year) * 12 + Number(month) - 1;
  if (Number(month) < 1 || Number(month) > 12 || !completedMonths(data).includes(index))
    throw new Refusal('There is no report for this month.');
  return index;
}

function readSeen(store: Store, userId: number): Map<number, string> {
  const rows = store.prepare('SELECT month, seen_at AS seenAt FROM monthly_reports WHERE user_id = ? AND seen_at IS NOT NULL').all(userId);
  return new Map((rows as { month: number; seenAt: string }[]).map(({ month, seenAt }) => [month, seenAt]));
}
