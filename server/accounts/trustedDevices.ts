import type { FastifyReply, FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import { keyedHash, randomToken, tokenHash } from '#server/core/secrets';
import { DAY, secondsNow } from '#server/core/time';
import { expireCookie, readCookie, setCookie } from './cookies';

export const TRUST_SECONDS = 90 * DAY;
/** What a page outside the desktop application calls every computer. */
const NO_DEVICE = 'browser-hwid';

/** Lets this device sign in without a password, by a token that only its cookies hold. */
export function trustDevice(context: ServerContext, userId: number, device: string, request: FastifyRequest, reply: FastifyReply): void {
  if (!isDevice(device)) return forgetTrust(context, request, reply);
  endTrustOf(context, request);
  const token = addTrust(context, userId, hashOf(context, device));
  sendTrust(reply, token, userId);
}

/** A trust without a device belongs to the first one that uses it. */
export function addTrust(context: ServerContext, userId: number, deviceHash: string | null): string {
  const token = randomToken();
  context.store
    .prepare('INSERT INTO trusted_devices (user_id, token_hash, device_hash, expires_at) VALUES (?, ?, ?, ?)')
    .run(userId, tokenHash(token), deviceHash, secondsNow(context) + TRUST_SECONDS);
  return token;
}

/** Whose the request's device is; the token proves it, the device only has to fit. */
export function trustedUserOf(context: ServerContext, device: string, request: FastifyRequest): number | null {
  if (!isDevice(device)) return null;
  const trust = context.store
    .prepare(
      `UPDATE trusted_devices SET device_hash = @device
       WHERE token_hash = @token AND expires_at > @now AND ifnull(device_hash, @device) = @device RETURNING user_id`,
    )
    .get({ token: tokenHash(readCookie(request, 'lumeto_trust_token')), device: hashOf(context, device), now: secondsNow(context) }) as
    | { user_id: number }
    | undefined;
  return trust?.user_id ?? null;
}

export function prolongTrust(context: ServerContext, userId: number, request: FastifyRequest, reply: FastifyReply): void {
  const token = readCookie(request, 'lumeto_trust_token');
  context.store
    .prepare('UPDATE trusted_devices SET expires_at = ? WHERE token_hash = ?')
    .run(secondsNow(context) + TRUST_SECONDS, tokenHash(token));
  sendTrust(reply, token, userId);
}

/** Ends the trust that the request's cookies carry, and expires them. */
export function forgetTrust(context: ServerContext, request: FastifyRequest, reply: FastifyReply): void {
  endTrustOf(context, request);
  for (const name of ['lumeto_trust_token', 'lumeto_trust_user'] as const) if (readCookie(request, name)) expireCookie(reply, name);
}

export function forgetDevice(context: ServerContext, userId: number, device: string): void {
  context.store.prepare('DELETE FROM trusted_devices WHERE user_id = ? AND device_hash = ?').run(userId, hashOf(context, device));
}

export function forgetDevices(context: ServerContext, userId: number, exceptOf?: FastifyRequest): void {
  const kept = exceptOf ? tokenHash(readCookie(exceptOf, 'lumeto_trust_token')) : '';
  context.store.prepare('DELETE FROM trusted_devices WHERE user_id = ? AND token_hash <> ?').run(userId, kept);
}

export function endTrustOf(context: ServerContext, request: FastifyRequest): void {
  context.store
    .prepare('DELETE FROM trusted_devices WHERE token_hash = ? OR expires_at <= ?')
    .run(tokenHash(readCookie(request, 'lumeto_trust_token')), secondsNow(context));
}

function sendTrust(reply: FastifyReply, token: string, userId: number): void {
  setCookie(reply, 'lumeto_trust_token', token, TRUST_SECONDS);
  setCookie(reply, 'lumeto_trust_user', String(userId), TRUST_SECONDS);
}

function isDevice(device: string): boolean {
  return device !== '' && device !== NO_DEVICE;
}

function hashOf(context: ServerContext, device: string): string {
  return keyedHash(context.secret, 'device', device);
}
