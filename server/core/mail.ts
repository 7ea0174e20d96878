import { randomBytes } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface Message {
  to: string;
  subject: string;
  text: string;
}

export interface Mail {
  send(message: Message): Promise<void>;
}

/** Messages as files for whoever runs the server on their own computer. */
export function outboxMail(folder: string, announce: (file: string) => void): Mail {
  return {
    async send({ to, subject, text }) {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const file = join(folder, `${new Date().toISOString().replaceAll(':', '-')}-${randomBytes(3).toString('hex')}.txt`);
      await writeFile(file, `To: ${to}\nSubject: ${subject}\n\n${text}\n`, { mode: 0o600, flag: 'wx' });
      announce(file);
    },
  };
}

/** `address` names server and account, such as `smtps://user:password@mail.example.org`. */
export async function smtpMail(address: string, from: string): Promise<Mail> {
  const { createTransport } = await import('nodemailer');
  const transport = createTransport(address, { from });
  return {
    async send(message) {
      await transport.sendMail(message);
    },
  };
}

/** For messages nobody waits for: a failure is reported without what the message says. */
export function post(mail: Mail, message: Message): void {
  mail.send(message).catch((error: unknown) => {
    console.error('A message could not be sent:', error instanceof Error ? error.message : 'unknown reason');
  });
}
