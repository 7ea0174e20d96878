import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { html, type Markup } from '#domain/markup';
import type { NotificationDestination } from '#domain/notifications';
import type { ServerContext } from '#server/core/context';
import { addNotification } from '#server/notifications/notifications';
import { apiOrigin } from '#settings';
import { sendPage } from './page';

// What links to real banks and to real brokerages have in common.

type Kind = 'bank' | 'brokerage';

interface KeyPlace<Keys> {
  /** For whoever starts the application from a terminal. */
  variable: string;
  /** Whoever starts it by a click has a file for them, beside the database. Of several the newest is named first. */
  chooseFile: (names: readonly string[]) => string | undefined;
  find: (text: string, fileName: string) => Keys | null;
}

/**
 * Opens real services; without keys, and always on stage, made-up ones take their place. Read once, when the server starts.
 * `trouble` tells whoever has tried in vain what is wrong, and is empty for everybody else.
 */
export function readKeys<Keys>(
  { dataFolder, isStage }: Pick<ServerContext, 'dataFolder' | 'isStage'>,
  { variable, chooseFile, find }: KeyPlace<Keys>,
): { keys: Keys | null; trouble: string } {
  const told = process.env[variable];
  delete process.env[variable];
  if (isStage) return { keys: null, trouble: '' };
  const fileName = told ? '' : (chooseFile(listNewestFirst(dataFolder)) ?? '');
  const text = fileName ? readIfPossible(join(dataFolder, fileName)) : told;
  // Some editors write two bytes for each letter, and a mark before the first.
  const keys = text ? find(text.replaceAll('\0', '').replace(/^[\uFEFF\uFFFD]+/, ''), fileName) : null;
  if (keys || (!text && !fileName)) return { keys, trouble: '' };
  const trouble = `Lumeto finds no keys in “${fileName || variable}”. Its README says what belongs there.`;
  console.error(trouble);
  return { keys, trouble };
}

/** Windows hides the end of a name, so that many a file is called “keys.txt.txt”. */
export function isNamed(fileName: string, name: string): boolean {
  return fileName.toLowerCase().replace(/(\.txt)*$/, '') === name;
}

function listNewestFirst(folder: string): string[] {
  const changedAt = (name: string) => statSync(join(folder, name), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  return readdirSync(folder).toSorted((one, other) => changedAt(other) - changedAt(one));
}

/** One that belongs to somebody else keeps nobody from their ledger. */
function readIfPossible(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

const pathOf = (kind: Kind) => `/consent/returned/${kind}`;

/** Leads any browser back from a service's own pages. */
export function returnAddress({ door }: Pick<ServerContext, 'door'>, kind: Kind, id: string): Promise<string> {
  return door.addressFor(`${apiOrigin}${pathOf(kind)}/${id}`);
}

/**
 * Where that browser lands. `answer` takes what it brings along, and tells which consent that is about: without this
 * Lumeto would look a minute later by itself.
 */
export function returnRoute(
  server: FastifyInstance,
  kind: Kind,
  answer: (id: string, told: Readonly<Record<string, string | undefined>>) => string | undefined,
  settle: (consentId: string) => Promise<void>,
): void {
  server.get<{ Params: { id: string }; Querystring: Record<string, string | undefined> }>(`${pathOf(kind)}/:id`, (request, reply) => {
    const consentId = answer(request.params.id, request.query);
    // A service takes its time to tell of the accounts.
    if (consentId) settle(consentId).catch((error: unknown) => console.error(`What a ${kind} has answered is looked at again:`, error));
    return sendPage(reply, 'Back to Lumeto', html`<h1>Back to Lumeto</h1><p>You can close this page. Lumeto shows how it came out.</p>`);
  });
}

/** In somebody's own ledger nothing made up may be taken for real. */
export function practiceNote(kind: Kind, what: string): Markup {
  return html`<p><strong>This is practice: ${what}.</strong> How to link your own ${kind} stands in Lumeto’s README.</p>`;
}

interface LinkToTell {
  userId: number;
  name: string;
}

/** Stands in the notifications, and leads to the links in the settings. */
export function tellOfLink(
  { changes, store, now }: ServerContext,
  { userId }: Pick<LinkToTell, 'userId'>,
  kind: Kind,
  words: { title: string; message: string; destination?: NotificationDestination | '' },
): void {
  changes.commit(userId, (raise) => {
    addNotification(store, userId, now(), {
      id: randomUUID(),
      eyebrow: kind === 'bank' ? 'Bank connections' : 'Brokerage connections',
      tone: 'warning',
      sourceKey: '',
      destination: 'connections',
      ...words,
    });
    raise('notifications');
  });
}

/** Tells that a made-up link has gone, and what becomes of what it brought. */
export function tellPracticeEnded(context: ServerContext, link: LinkToTell, kind: Kind, rest: string): void {
  tellOfLink(context, link, kind, {
    title: `A practice ${kind} was removed`,
    message: `${link.name} was a made-up ${kind}, ${rest}`,
  });
}
