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
 * Sends an insert. One that saves a whole list says what the page knew of it, so that the server takes only this page's
 * changes, however old the rest of its list is. After a refusal or without an answer nobody knows what the server holds:
 * the list is read again before it can be saved again.
 */
export async function sendInsert<Reply extends Answer>(kind: string, body: object, send: (body: object) => Promise<Reply>): Promise<Reply> {
  const isEdit = kind.endsWith('/edit');
  const name = findSavedAs(kind.replace('/edit', ''));
  if (!name) return send(body);
  if (isEdit) return sendEdit(name, body, send);
  const refusal = refuseUnreadSave(name, body as Body);
  if (refusal) return refusal as Reply;

  const whole = withKnown(name, body as Body);
  try {
    const reply = await sendInTurn(name, () => send(whole));
    if (reply?.success !== true) readAgain(name);
    return reply;
  } catch (error) {
    readAgain(name);
    throw error;
  }
}

function findSavedAs(kind: string): ResourceName | undefined {
  return (Object.keys(resources) as ResourceName[]).find((name) => resources[name]?.savedAs?.kind === kind);
}

/** A change of one entry that the server makes itself. It answers with the whole list, since the page may know an older one. */
async function sendEdit<Reply extends Answer>(name: ResourceName, body: object, send: (body: object) => Promise<Reply>): Promise<Reply> {
  try {
    const reply = await sendInTurn(name, () => send(body));
    if (reply?.success === true) resources[name]?.fill?.(reply);
    return reply;
  } catch (error) {
    readAgain(name);
    throw error;
  }
}

/** Changes of one list arrive in the order in which they were made. */
function sendInTurn<Reply>(name: ResourceName, send: () => Promise<Reply>): Promise<Reply> {
  const sendChanged = () => sendChange([name], send);
  const save = (lastSaves.get(name) ?? Promise.resolve()).then(sendChanged, sendChanged);
  lastSaves.set(name, save);
  return save;
}

/** The body as it is now: by the time it is sent the store may hold the next change. Whoever edits a copy says what that was made from. */
function withKnown(name: ResourceName, body: Body): object {
  const whole: Body = structuredClone({ before: getKnown(name), ...body });
  const value = whole[resources[name]!.savedAs!.member];
  if (name === 'config') noteKnownSettings(value as UserConfig);
  else noteKnown(name, value as object);
  return whole;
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
