import { EventBus } from '#core/eventBus';
import { stateFlag } from '#core/hostBridge';
import type { Answer } from '#core/service/apiClient';
import { keepCachesOnlyFor } from '#core/service/serviceCache';
import { removeStored, sessionStore, tryStored } from '#core/state/storage';
import { normaliseLoginPayload, type LoginPayload } from '#domain/session';
import { fill } from './authFields';

declare module '#core/eventBus' {
  interface Topics {
    'Login:Success': LoginPayload;
  }
}

export type AuthReply = Answer<LoginPayload> & { isCodeMailed?: false };

const resumeFlags = { settingsReload: 'lumeto:settings-reload', activeSession: 'lumeto:active-session' } as const;

/** What survives a reload of the window, but not a new start. */
export const ResumeFlags = {
  isSet(flag: keyof typeof resumeFlags): boolean {
    return sessionStore().getItem(resumeFlags[flag]) === 'true';
  },

  set(flag: keyof typeof resumeFlags): void {
    try {
      sessionStore().setItem(resumeFlags[flag], 'true');
    } catch {
      // A full store costs a password after the next reload, no more.
    }
  },

  clear(...flags: (keyof typeof resumeFlags)[]): void {
    for (const flag of flags) sessionStore().removeItem(resumeFlags[flag]);
  },
};

/** Earlier versions kept tokens in the page; the cookies have taken their place. */
export function removeTokenCaches(): void {
  for (const key of ['authToken', 'trustToken', 'token']) removeStored(key);
}

/** Remembers who has signed in and hands over to the workspace. */
export function handleLoginSuccess(reply: AuthReply): void {
  removeTokenCaches();
  const payload = normaliseLoginPayload(reply);
  for (const secret of ['token', 'trustToken']) Reflect.deleteProperty(payload, secret);
  if (payload.userId) keepCachesOnlyFor(String(payload.userId).trim());
  for (const key of ['username', 'email', 'userId'] as const) {
    if (payload[key]) tryStored(key, String(payload[key]));
  }
  ResumeFlags.set('activeSession');
  for (const id of ['userPassword', 'newPassword']) fill(id, '');
  void stateFlag('auth.onboarded', payload.hasOnboarded).catch(() => {});
  EventBus.emit('Login:Success', payload);
}
