import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { ResourceVersions } from '#domain/resources';
import { addSession } from '../accounts/sessions';
import { addUser, findUser, type User } from '../accounts/users';
import type { App, AppOptions } from '../core/app';
import type { Message } from '../core/mail';
import { openLumetoServer } from '../lumetoServer';

export interface TestReply {
  success: boolean;
  message?: string;
  resourceVersions: ResourceVersions;
  // Tests look into whatever the route answers.
  // oxlint-disable-next-line typescript/no-explicit-any
  [field: string]: any;
}

export interface TestUser {
  id: number;
  /** What signs the user's requests. */
  headers: Record<string, string>;
  get(path: string): Promise<TestReply>;
  post(path: string, body?: unknown): Promise<TestReply>;
  delete(path: string): Promise<TestReply>;
}

export interface TestApp extends App {
  /** Messages the server sent, newest last. */
  mails: Message[];
  /** A signed-in user without any data. */
  addUser(name?: string): TestUser;
  /** A user who is there already. */
  signIn(name: string): TestUser;
}

/** The whole server on a store in memory; it closes with the test. */
export function openTestApp(options: Partial<AppOptions> = {}): TestApp {
  const mails: Message[] = [];
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumeto-server-'));
  const app = openLumetoServer({
    databaseFile: ':memory:',
    dataFolder,
    passwordWork: 4,
    mail: { send: async (message) => void mails.push(message) },
    ...options,
  });
  onTestFinished(async () => {
    await app.close();
    rmSync(dataFolder, { recursive: true, force: true });
  });
  const signIn = (name: string): TestUser => signedInUser(app, (findUser(app.context, { username: name }) as User).id);
  return {
    ...app,
    mails,
    signIn,
    addUser(name = 'ada') {
      addUser(app.context, { username: name, email: `${name}@example.org`, passwordHash: '', emailVerified: true });
      return signIn(name);
    },
  };
}

function signedInUser({ server, context }: App, id: number): TestUser {
  const { token, session } = addSession(context, id);
  const headers = { cookie: `lumeto_auth=${token}`, 'x-csrf-token': session.csrfToken };
  const send = async (method: 'GET' | 'POST' | 'DELETE', url: string, payload?: object): Promise<TestReply> =>
    (await server.inject({ method, url, headers, ...(payload ? { payload } : {}) })).json();
  return {
    id,
    headers,
    get: (path) => send('GET', path),
    post: (path, body = {}) => send('POST', path, body as object),
    delete: (path) => send('DELETE', path),
  };
}

/** What a page of a bank or a brokerage sends when somebody presses this button of it. */
export async function pressed({ server }: App, address: string, button: string): Promise<string> {
  const { body } = await server.inject(new URL(address).pathname);
  return new RegExp(`value="(\\w+)">${button}<`).exec(body)?.[1] ?? `no button "${button}"`;
}
