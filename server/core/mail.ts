import { randomBytes } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface Message {
  to: string;
  /** Who wrote it, where that isn't Lumeto. */
  replyTo?: string;
  subject: string;
  text: string;
}

export interface Mail {
  /** Resolves once the message is on its way. */
  send(message: Message): Promise<void>;
  /** Rejects while no message could be sent. */
  check?(): Promise<void>;
  /** The folder where messages stay, when none is sent to anybody. */
  folder?: string;
  /** Removes what stayed there to or from somebody. */
  forget?(address: string): Promise<void>;
}

/** Messages as files for whoever runs the server on their own computer. */
export function outboxMail(folder: string, announce: (file: string) => void): Mail {
  return {
    folder,
    async send({ to, replyTo, subject, text }) {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const file = join(folder, `${new Date().toISOString().replaceAll(':', '-')}-${randomBytes(3).toString('hex')}.txt`);
      const head = [`To: ${to}`, ...(replyTo ? [`Reply-To: ${replyTo}`] : []), `Subject: ${subject}`];
      await writeFile(file, `${head.join('\n')}\n\n${text}\n`, { mode: 0o600, flag: 'wx' });
      announce(file);
    },
    async forget(address) {
      const names = await readdir(folder).catch(() => []);
      for (const file of names.map((name) => join(folder, name))) {
        const head = (await readFile(file, 'utf8')).split('\n', 2);
        if (head.includes(`To: ${address}`) || head.includes(`Reply-To: ${address}`)) await rm(file);
      }
    },
  };
}

/** Whoever waits for the answer gives up after 15 seconds. */
const PATIENCE = { connectionTimeout: 5000, greetingTimeout: 5000, socketTimeout: 10_000 };

/** `address` names server and account, such as `smtps://user:password@mail.example.org`. */
export async function smtpMail(address: string, from: string): Promise<Mail> {
  const { createTransport } = await import('nodemailer');
  const transport = createTransport({ url: address, ...PATIENCE }, { from });
  return {
    async send({ to, ...message }) {
      // As an object it is one address, whatever it looks like.
      await transport.sendMail({ ...message, to: { name: '', address: to } });
    },
    async check() {
      await transport.verify();
    },
  };
}
