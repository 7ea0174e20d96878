import { settings } from '#settings';
import type { User } from '#server/accounts/users';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';

/** Mails what a user has written. Without a mail server it stays on their own computer, and the answer says so. */
export async function tellMakers({ mail }: ServerContext, { email }: User, subject: string, text: string): Promise<{ message?: string }> {
  try {
    await mail.send({ to: settings.supportEmail, replyTo: email, subject: subject.replace(/\s+/g, ' '), text });
  } catch (error) {
    console.error('A message to support could not be sent:', error instanceof Error ? error.message : 'unknown reason');
    throw new Refusal('The mail server did not take it. Please try again in a few minutes.');
  }
  if (!mail.folder) return {};
  return { message: `No mail server is set up yet: what you wrote is kept in the newest file in ${mail.folder}` };
}
