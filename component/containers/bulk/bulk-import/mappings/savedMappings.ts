import type { LumetoService } from '#core/service/lumetoService';
import { readFresh, sendChange } from '#core/state/fresh';
import type { MappingContent, SavedMapping } from '#domain/savedMapping';

interface Outcome {
  isDone: boolean;
  /** Why not, in the server's words. */
  message: string;
}

const resources = ['bulkImportMap'] as const;

/** The user's mappings as last heard of, the newest first. */
export class SavedMappings {
  list: readonly SavedMapping[] = [];

  constructor(private readonly service: LumetoService) {}

  /** False when it can't be said what there is; the last list stays. */
  async read(): Promise<boolean> {
    try {
      const reply = await readFresh(resources, () => this.service.getBulkImportMappings());
      return this.#take(reply).isDone;
    } catch {
      return false;
    }
  }

  /** In the place of the one with the id, or as a new one: its key tells that it is still the same when it is sent again. */
  async save(
    title: string,
    mapping: MappingContent,
    as: { id: string; savedAt: string } | { key: string },
  ): Promise<Outcome & { saved?: SavedMapping }> {
    const body = { ...as, title, mapping };
    try {
      const reply = await sendChange(resources, () => this.service.saveBulkImportMapping(body));
      return { ...this.#take(reply), saved: reply?.mapping };
    } catch {
      return { isDone: false, message: 'No answer came from the server. Please save again.' };
    }
  }

  async delete(id: string): Promise<boolean> {
    try {
      return this.#take(await sendChange(resources, () => this.service.deleteBulkImportMapping(id))).isDone;
    } catch {
      return false;
    }
  }

  #take(reply: { success?: boolean; message?: string; mappings?: SavedMapping[] } | null | undefined): Outcome {
    const isDone = reply?.success === true && Array.isArray(reply.mappings);
    if (isDone) this.list = reply.mappings!;
    return { isDone, message: reply?.message?.trim() ?? '' };
  }
}
