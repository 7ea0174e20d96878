import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';
import { EventBus } from '../eventBus';
import '../notificationRequest';
import { isUnread } from '../state/storeVersions';

/** Kinds of insert that replace everything the server holds of a resource. */
const wholeSaves: Partial<Record<string, { resource: ResourceName; title: string }>> = {
  config: { resource: 'config', title: 'Settings Not Saved' },
  card: { resource: 'cards', title: 'Cards Not Saved' },
  budget: { resource: 'budgets', title: 'Budgets Not Saved' },
  sinkingFund: { resource: 'sinkingFunds', title: 'Sinking Funds Not Saved' },
};

function isAppearanceAlone(body: object): boolean {
  const flags = (body as { feature_flag?: object }).feature_flag ?? {};
  return Object.keys(flags).join() === 'deskAppearance';
}

/**
 * While a resource could not be read, its store shows an empty start. Saving that would wipe what the server holds,
 * so the save is refused here, with a warning. Null when the save may go ahead.
 */
export function refuseUnreadSave(body: object, kind: string): ApiReply | null {
  const save = wholeSaves[kind];
  if (!save || !isUnread(save.resource) || isAppearanceAlone(body)) return null;
  const message = 'Your saved data has not been loaded yet, and saving now would replace it. Please try again in a moment.';
  EventBus.emit('Notification:Show', { tone: 'warning', eyebrow: 'Connection', title: save.title, message });
  return { success: false, code: 'NOT_LOADED', message };
}
