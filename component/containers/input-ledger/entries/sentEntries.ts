import { getStored, removeStored, tryStored } from '#core/state/storage';
import { isRecord, parseJson } from '#domain/json';

const prefix = 'lumeto:sent-entries.';
const storageKey = () => `${prefix}${getStored('userId') ?? ''}`;

/** They outlast a sign-out: each user's wait until they are back. */
export const areSentEntries = (key: string) => key.startsWith(prefix);

function read(): Record<string, string> {
  const sent = parseJson(getStored(storageKey()) ?? '');
  return isRecord(sent) ? (sent as Record<string, string>) : {};
}

function write(sent: Record<string, string>): void {
  if (Object.keys(sent).length > 0) tryStored(storageKey(), JSON.stringify(sent));
  else removeStored(storageKey());
}

/** What the user has sent and no server has answered yet, by its entry key. */
export const SentEntries = {
  read,

  note(entryKey: string, content: string): void {
    write({ ...read(), [entryKey]: content });
  },

  forget(entryKey: string): void {
    const { [entryKey]: _answered, ...others } = read();
    write(others);
  },
};
