import type { UserConfig } from '#domain/config';

/** The settings as this page read or saved them last. */
let known: UserConfig = {};

export function noteSettings(settings: UserConfig): void {
  known = structuredClone(settings);
}

/**
 * A save carries every setting along, also those that were changed on another device since this page read them. The
 * server tells them apart by what the page knew. An appearance is only ever sent because somebody chose it.
 */
export function withKnownSettings(body: { feature_flag?: UserConfig }): object {
  return { ...body, before: { ...known, deskAppearance: undefined } };
}

export function noteSavedSettings({ feature_flag: saved = {} }: { feature_flag?: UserConfig }): void {
  const groups = {
    interface: { ...known.interface, ...saved.interface },
    notifications: { ...known.notifications, ...saved.notifications },
  };
  noteSettings({ ...known, ...saved, ...groups });
}
