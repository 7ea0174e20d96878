import type { RouteName } from '#domain/api/contract';
import type { UserConfig } from '#domain/config';
import type { ResourceName } from '#domain/resources';
import { EventBus } from '../eventBus';
import '../notificationRequest';
import { sendChange } from '../state/fresh';
import { getKnown, noteKnown, noteKnownSettings } from '../state/knownLists';
import { resources } from '../state/resources';
import { removeStored } from '../state/storage';
import { forgetRead, isUnread } from '../state/storeVersions';
import type { Answer } from './apiClient';

/** Nobody asks for these but `insert`, or the server would take the page's whole list for the truth. */
export type WholeSaveRoute = Extract<RouteName, `POST /insert/${'budget' | 'card' | 'config' | 'sinkingFund'}${'' | '/edit'}`>;

type Body = Record<string, unknown>;

/** The last save of each resource that has been sent or waits for its turn. */
const lastSaves = new Map<ResourceName, Promise<unknown>>();

/**
 * Sends an insert. One that changes a list says what the page knew of it, so that the server takes only this page's
 * changes, however old the rest of its list is. After a refusal or without an answer nobody knows what the server holds:
 * the list is read again before it can be saved again.
 */
export async function sendInsert<Reply extends Answer>(kind: string, body: object, send: (body: object) => Promise<Reply>): Promise<Reply> {
  const isEdit = kind.endsWith('/edit');
  const name = findSavedAs(kind.replace('/edit', ''));
  if (!name) return send(body);
  const refusal = isEdit ? null : refuseUnreadSave(name, body as Body);
  if (refusal) return refusal as Reply;

  // As it is now: by the time it is sent the store may hold the next change. Whoever edits a copy says what that was made from.
  const change: Body = structuredClone({ before: getKnown(name), ...body });
  if (!isEdit) noteSent(name, change[resources[name]!.savedAs!.member]);
  try {
    const reply = await sendInTurn(name, () => send(change));
    if (reply?.success !== true) readAgain(name);
    // The server has made a change of one entry itself, and answers with the whole list.
    else if (isEdit) resources[name]?.fill?.(reply);
    return reply;
  } catch (error) {
    readAgain(name);
    throw error;
  }
}

function findSavedAs(kind: string): ResourceName | undefined {
  return (Object.keys(resources) as ResourceName[]).find((name) => resources[name]?.savedAs?.kind === kind);
}

/** Changes of one list arrive in the order in which they were made. */
function sendInTurn<Reply>(name: ResourceName, send: () => Promise<Reply>): Promise<Reply> {
  const sendChanged = () => sendChange([name], send);
  const save = (lastSaves.get(name) ?? Promise.resolve()).then(sendChanged, sendChanged);
  lastSaves.set(name, save);
  return save;
}

function noteSent(name: ResourceName, value: unknown): void {
  if (name === 'config') noteKnownSettings(value as UserConfig);
  else noteKnown(name, value as object);
}

function readAgain(name: ResourceName): void {
  forgetRead(name);
  removeStored(`cache.bootstrap.${name}`);
  EventBus.emit('Realtime:HydrateRequested', { resources: [name], source: 'unsaved_list' });
}

/**
 * While a resource could not be read, its store shows an empty start. Saving that would wipe what the server holds,
 * so the save is refused here, with a warning. Null when the save may go ahead.
 */
function refuseUnreadSave(name: ResourceName, body: Body): Answer | null {
  if (!isUnread(name) || isAppearanceAlone(body)) return null;
  const message = 'Your saved data has not been loaded yet, and saving now would replace it. Please try again in a moment.';
  EventBus.emit('Notification:Show', { tone: 'warning', eyebrow: 'Connection', title: resources[name]!.savedAs!.title, message });
  return { success: false, code: 'NOT_LOADED', message };
}

function isAppearanceAlone(body: Body): boolean {
  return Object.keys((body.feature_flag as object | undefined) ?? {}).join() === 'deskAppearance';
}
