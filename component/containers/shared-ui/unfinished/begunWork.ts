import { EventBus } from '#core/eventBus';
import { areExamplesShown, isTourActive } from '#core/service/tourGate';
import { getStored, removeStored, tryStored } from '#core/state/storage';
import { isRecord, parseJson } from '#domain/json';

declare module '#core/eventBus' {
  interface Topics {
    /** The page ends: each area writes down what somebody has begun to type in it. */
    'Workspace:KeepWork': BegunWork;
    /** Whoever would lose something that can't be kept asks the user first. False when they would rather stay. */
    'Workspace:LeaveWork': { endsPage: boolean };
    /** Whoever would ask then says so at once. */
    'Workspace:FindLoss': { isFound: boolean };
  }
}

type BegunWork = Record<string, unknown>;

const key = 'lumeto:begun-work';
/** Areas that have asked for theirs. Only they know what is begun there now. */
const served = new Set<string>();

function read(): BegunWork {
  const kept = parseJson(getStored(key) ?? '');
  return isRecord(kept) && kept.userId === getStored('userId') && isRecord(kept.work) ? kept.work : {};
}

function write(work: BegunWork): void {
  if (Object.keys(work).length === 0) return removeStored(key);
  // The page ends in any case, and the ledger's own copies matter more than half a payment.
  tryStored(key, JSON.stringify({ userId: getStored('userId'), work }), { makesRoom: false });
}

const unasked = (): BegunWork => Object.fromEntries(Object.entries(read()).filter(([area]) => !served.has(area)));

/** What has been typed and not sent, from one start of the workspace to the next, also over a closed window. */
export const BegunWork = {
  watch(): void {
    window.addEventListener('pagehide', BegunWork.keep);
  },

  keep(): void {
    // Its fields hold examples. What the user had begun was kept when it started.
    if (isTourActive()) return;
    const work: BegunWork = {};
    EventBus.emit('Workspace:KeepWork', work);
    write({ ...unasked(), ...definedIn(work) });
  },

  /** The page goes on, and what it holds may be saved by the time it ends. */
  letGo(): void {
    write(unasked());
  },

  /** Gives it out once. */
  take(area: string): unknown {
    if (areExamplesShown()) return undefined;
    served.add(area);
    const { [area]: taken, ...others } = read();
    if (taken !== undefined) write(others);
    return taken;
  },

  /** Lets an area put back what was begun there. An earlier version may have written it in another form: that holds nothing up. */
  async goOn<Work>(area: string, putBack: (begun: Work) => unknown): Promise<void> {
    const begun = BegunWork.take(area);
    if (begun === undefined) return;
    try {
      await putBack(begun as Work);
    } catch (failure) {
      console.warn(`What was begun could not be put back: ${area}`, failure);
    }
  },
};

const definedIn = (work: BegunWork): BegunWork => Object.fromEntries(Object.entries(work).filter(([, each]) => each !== undefined));
