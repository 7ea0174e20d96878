/*
 * Watches each new window for property changes and, once its process number matches, writes the
 * owner into WM_TRANSIENT_FOR.
 */
import type { Unsubscribe } from '../types.ts';
import type { XConnection } from './connection.ts';

/** Keeps every window that another process opens above its owner, whatever that process says itself. */
export function tieWindows(connection: XConnection, processId: number, owner: number): Unsubscribe {
  const { _NET_WM_PID, WM_TRANSIENT_FOR } = connection.atoms;
  const read = async (window: number, property: '_NET_WM_PID' | 'WM_TRANSIENT_FOR'): Promise<number> => {
    const value = await connection.read(window, property);
    return value.length < 4 ? 0 : value.readUInt32LE(0);
  };
  const tie = async (window: number): Promise<void> => {
    // The write below causes another PropertyNotify for the same property; finding the owner
    // already there ends the circle.
    if ((await read(window, '_NET_WM_PID')) !== processId || (await read(window, 'WM_TRANSIENT_FOR')) === owner) return;
    connection.write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]);
  };
  return connection.on('event', ({ name, wid, atom }) => {
    if (name === 'CreateNotify') connection.watch(wid);
    // The process number may be set only after creation, so both moments count.
    if (name === 'CreateNotify' || (name === 'PropertyNotify' && (atom === _NET_WM_PID || atom === WM_TRANSIENT_FOR))) void tie(wid);
  });
}
