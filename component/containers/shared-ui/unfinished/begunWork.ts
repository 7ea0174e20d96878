import { EventBus } from '#core/eventBus';
import { getStored, sessionStore } from '#core/state/storage';
import { isRecord, parseJson } from '#domain/json';

declare module '#core/eventBus' {
  interface Topics {
    /** The workspace starts anew: each area writes down what somebody has begun to type in it. */
    'Workspace:KeepWork': BegunWork;
  }
}

type BegunWork = Record<string, unknown>;

const key = 'lumeto:begun-work';

function read(): BegunWork {
  const kept = parseJson(sessionStore().getItem(key) ?? '');
  return isRecord(kept) && kept.userId === getStored('userId') && isRecord(kept.work) ? kept.work : {};
}

function write(work: BegunWork): void {
  try {
    sessionStore().setItem(key, JSON.stringify({ userId: getStored('userId'), work }));
  } catch {
    // The reload goes on: what it shows matters more than half a payment.
  }
}

/** What has been typed and not sent, over a reload of the workspace. */
export const BegunWork = {
  keep(): void {
    // What nobody has asked for since the last reload stays.
    const work = read();
    EventBus.emit('Workspace:KeepWork', work);
    write(work);
  },

  /** Gives it out once. */
  take(area: string): unknown {
    const { [area]: taken, ...others } = read();
    if (taken !== undefined) write(others);
    return taken;
  },

  forget(): void {
    sessionStore().removeItem(key);
  },
};
