import { dateOf, dayOf, monthIndexOfDay } from '#domain/dates';
import type { MonthlyReport } from '#domain/monthlyReport';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import type { Message } from '#server/core/mail';
import { completedMonths, isBeforeSignUp } from './facts';
import { readReportData } from './reportData';
import { monthlyReport } from './report';

/** Banks book a month's last payments in the first days of the next. */
const FIRST_DATE = 3;

interface Recipient {
  id: number;
  email: string;
  username: string;
  createdAt: string;
}

/** Sends last month's report to everybody who wants it and hasn't had it. One that can't be sent is tried again. */
export async function sendReports(context: ServerContext): Promise<void> {
  const { store, mail, now } = context;
  const today = dayOf(now());
  if (dateOf(today) < FIRST_DATE) return;
  const month = monthIndexOfDay(today) - 1;
  const waiting = store
    .prepare(
      `SELECT id, email, username, created_at AS createdAt FROM users
       WHERE (email_verified = 1 OR ?) AND id NOT IN (SELECT user_id FROM monthly_reports WHERE month = ? AND mailed_at IS NOT NULL)`,
    )
    .all(Number(!context.verifiesEmail), month) as Recipient[];
  const note = store.prepare(
    'INSERT INTO monthly_reports (user_id, month, mailed_at) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET mailed_at = excluded.mailed_at',
  );
  for (const user of waiting) {
    if (readConfig(store, user.id).notifications?.monthlyReportEmail === false) continue;
    if (isBeforeSignUp(month, user.createdAt)) continue;
    const data = readReportData(context, user.id);
    if (!completedMonths(data).includes(month)) continue;
    // Noted first: a server that stops in between must not send it twice.
    note.run(user.id, month, now().toISOString());
    try {
      await mail.send(messageWith(monthlyReport(data, month, null), user));
    } catch (error) {
      note.run(user.id, month, null);
      console.error('A monthly report could not be sent; it is tried again:', error);
    }
  }
}

function messageWith({ period, summary, sections }: MonthlyReport, { email, username }: Recipient): Message {
  const { headline, opening, score, scoreRows } = summary;
  const focus = sections.find(({ id }) => id === 'next-focus');
  const paragraphs = [
    `Hello ${username},`,
    `${headline}. ${opening}`,
    score &&
      [
        `Overall score: ${score.value}/100. ${score.label}`,
        ...scoreRows.map(({ label, value, body }) => `- ${label} ${value}/100: ${body}`),
      ].join('\n'),
    focus && `Next: ${focus.title}. ${focus.body}`,
    'The whole report is in Lumeto, under Monthly Report in the tool bar.',
    'You can turn off "Monthly Report Emails" in the settings, under Account.',
  ];
  return { to: email, subject: `Your ${period.label} ${period.year} in Lumeto`, text: paragraphs.filter(Boolean).join('\n\n') };
}
