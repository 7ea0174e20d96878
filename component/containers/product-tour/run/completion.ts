import type { LumetoService } from '#core/service/lumetoService';
import { pause } from '#core/motion/motion';
import { UserState } from '#core/state/userState';

const longestWaitMs = 1500;
const retryMs = 30_000;

/** Tells the server that the user knows their way, or the next start would offer the tour again. */
export class Completion {
  constructor(private readonly service: Pick<LumetoService, 'markIntroSeen'>) {}

  /** False when the server refuses. One that says nothing is asked again later, while the user goes on. */
  async save(): Promise<boolean> {
    const saving = this.ask();
    const isSaved = await Promise.race([saving, pause(longestWaitMs)]);
    if (isSaved === undefined) void saving.then((isSavedLate) => (isSavedLate ? undefined : this.saveLater()));
    return isSaved !== false;
  }

  /** For as long as the page lasts. */
  async saveLater(): Promise<void> {
    do await pause(retryMs);
    while (!(await this.ask()));
  }

  private async ask(): Promise<boolean> {
    try {
      const { success, message } = await this.service.markIntroSeen();
      if (!success) throw new Error(message || 'Unable to save intro.');
      UserState.HAS_SEEN_INTRO = true;
      return true;
    } catch (failure) {
      console.warn('Unable to save tour completion.', failure);
      return false;
    }
  }
}
