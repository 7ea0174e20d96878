import { EventBus } from '#core/eventBus';
import { controlWindow, isOffline } from '#core/hostBridge';
import { pause } from '#core/motion/motion';
import { changesDone } from '#core/state/fresh';

declare module '#core/eventBus' {
  interface Topics {
    /** Whoever would lose something that can't be kept asks the user first. False when they would rather stay. */
    'Workspace:LeaveWork': { endsPage: boolean };
    /** Whoever would ask then says so at once. */
    'Workspace:FindLoss': { isFound: boolean };
  }
}

/** For what was changed last to reach the server. */
const longestFarewellMs = 2000;

/** Whatever somebody does ends with one of them. */
const doings = ['click', 'keyup', 'pointerup', 'drop'] as const;

/** Asks before the window takes unsaved work with it, whichever way somebody closes it. */
export class WindowClosing {
  /** Questions that stand open. Whoever closes the window once more means it, and may not even see them. */
  private questions = 0;
  /** The page starts anew of its own accord, and its window stays. */
  private isMovingOn = false;
  private readonly listening = new AbortController();

  /** The system's title bar, its keys and its task bar tell the page only that it ends. */
  watch(): void {
    const { signal } = this.listening;
    for (const type of doings) window.addEventListener(type, () => setTimeout(() => this.followWork()), { capture: true, signal });
    window.navigation.addEventListener('navigate', () => this.noteMove(), { signal });
  }

  stop(): void {
    this.listening.abort();
    window.removeEventListener('beforeunload', this.hold);
  }

  async close(): Promise<void> {
    this.questions += 1;
    if (await mayClose()) controlWindow('close');
    else this.questions -= 1;
  }

  /** The browser would wait for the word of a page that hangs: only one that has something to ask gets a say. */
  private followWork(): void {
    if (!this.listening.signal.aborted && wouldLose()) window.addEventListener('beforeunload', this.hold);
    else window.removeEventListener('beforeunload', this.hold);
  }

  private readonly hold = (event: BeforeUnloadEvent): void => {
    if (this.questions > 0 || this.isMovingOn || isOffline() || !wouldLose()) return;
    event.preventDefault();
    // Once the browser knows that the page stays.
    setTimeout(() => void this.close());
  };

  private noteMove(): void {
    this.isMovingOn = true;
    setTimeout(() => (this.isMovingOn = false));
  }
}

function wouldLose(): boolean {
  const loss = { isFound: false };
  EventBus.emit('Workspace:FindLoss', loss);
  return loss.isFound;
}

async function mayClose(): Promise<boolean> {
  try {
    if ((await EventBus.emitAsync('Workspace:LeaveWork', { endsPage: true })).includes(false)) return false;
  } catch (failure) {
    // Nobody is kept in by it.
    console.error('Unsaved work could not be asked about', failure);
  }
  await Promise.race([changesDone(), pause(longestFarewellMs)]);
  return true;
}
