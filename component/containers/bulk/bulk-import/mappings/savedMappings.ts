import type { LumetoService } from '#core/service/lumetoService';
import { readFresh, sendChange } from '#core/state/fresh';
import type { MappingContent, SavedMapping } from '#domain/savedMapping';
import { signMapping } from './mappingContent';

interface Outcome {
  isDone: boolean;
  /** Why not, in the server's words. */
  message: string;
}

const resources = ['bulkImportMap'] as const;

/** The user's mappings as last heard of, the newest first. */
export class SavedMappings {
  list: readonly SavedMapping[] = [];

  /** What was sent without an answer: the server may have it, and then no other device changed the mapping. */
  readonly #unconfirmed = new Set<string>();

  constructor(private readonly service: LumetoService) {}

  /** False when it can't be said what there is; the last list stays. */
  async read(manner?: { isLive: boolean }): Promise<boolean> {
    try {
      const reply = await readFresh(resources, () => this.service.getBulkImportMappings(manner));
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
    const body = { ...('id' in as ? await this.#followLost(as) : as), title, mapping };
    try {
      const reply = await sendChange(resources, () => this.service.saveBulkImportMapping(body));
      this.#unconfirmed.clear();
      return { ...this.#take(reply), saved: reply?.mapping };
    } catch {
      if ('id' in as) this.#unconfirmed.add(as.id + signMapping(mapping));
      return { isDone: false, message: 'No answer came from the server. Please save again.' };
    }
  }

  /** The mapping to replace, as it stands since a save whose answer was lost. */
  async #followLost(replaced: { id: string; savedAt: string }): Promise<{ id: string; savedAt: string }> {
    if (!this.#unconfirmed.size || !(await this.read({ isLive: true }))) return replaced;
    const { id, title: _title, savedAt, ...content } = this.list.find((each) => each.id === replaced.id) ?? { ...replaced, title: '' };
    return this.#unconfirmed.has(id + signMapping(content as MappingContent)) ? { id, savedAt } : replaced;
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
