import type { ServerContext } from '#server/core/context';
import { keyedHash } from '#server/core/secrets';

export interface User {
  id: number;
  username: string;
  email: string;
  passwordHash: string;
  emailVerified: boolean;
  createdAt: string;
  lastLoginAt: string | null;
  hasOnboarded: boolean;
  hasSeenIntro: boolean;
  hasSeenMobileIntro: boolean;
}

type Columns = Record<string, string | number | null>;

export function findUser(context: ServerContext, by: { id: number } | { email: string } | { username: string }): User | null {
  const [column, value] =
    'id' in by ? ['id', by.id] : 'email' in by ? ['email_key', keyOf(by.email)] : ['username_key', keyOf(by.username)];
  const row = context.store.prepare(`SELECT * FROM users WHERE ${column} = ?`).get(value) as Columns | undefined;
  return row ? toUser(row) : null;
}

interface NewUser {
  username: string;
  email: string;
  passwordHash: string;
  emailVerified: boolean;
}

export function addUser(context: ServerContext, user: NewUser): User {
  const row = context.store
    .prepare(
      `INSERT INTO users (username, username_key, email, email_key, email_verified, password_hash, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    )
    .get(
      user.username,
      keyOf(user.username),
      user.email,
      keyOf(user.email),
      Number(user.emailVerified),
      user.passwordHash,
      context.now().toISOString(),
    ) as Columns;
  return toUser(row);
}

/** Addresses and names are equal whatever their letter case. */
export function keyOf(name: string): string {
  return name.trim().toLowerCase();
}

/** Stands for the user in what the application tells about its use; only this server can tell whose it is. */
export function usageHash({ secret }: ServerContext, userId: number): string {
  return keyedHash(secret, 'telemetry', userId);
}

function toUser(row: Columns): User {
  return {
    id: Number(row.id),
    username: String(row.username),
    email: String(row.email),
    passwordHash: String(row.password_hash),
    emailVerified: row.email_verified === 1,
    createdAt: String(row.created_at),
    lastLoginAt: row.last_login_at === null ? null : String(row.last_login_at),
    hasOnboarded: row.has_onboarded === 1,
    hasSeenIntro: row.has_seen_intro === 1,
    hasSeenMobileIntro: row.has_seen_mobile_intro === 1,
  };
}
