import { UiEvents } from '#core/elements/uiEvents';
import type { ImportSession } from '../session/importSession';
import { getUserConnections } from '../session/mappedSources';
import type { ImportWorkspace } from '../workspace';
import { describeMapping, getMappingSignature, signMapping } from './mappingContent';
import type { SavedMappings } from './savedMappings';
import { TitlePrompt } from './titlePrompt';

const element = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;
const menu = () => element('bulkImportSaveMenu');

/** Keeps the mapping on the screen for the next file. */
export class MappingSaves {
  readonly #prompt = new TitlePrompt((message) => this.workspace.say(message, true));
  #running: Promise<boolean> | null = null;
  /** Not lost when the server refuses it. */
  #refusedTitle = '';
  /** Of new mappings that the server hasn't confirmed, though it may have them. */
  readonly #unconfirmed = new WeakMap<ImportSession, string>();

  constructor(
    private readonly workspace: ImportWorkspace,
    private readonly mappings: SavedMappings,
  ) {}

  attach(): void {
    this.#prompt.attach();
    // With a mapping to save over, the button opens the menu.
    UiEvents.onClick('#bulkImportSaveMappings', () => this.workspace.session.savedMapping ?? this.save());
    UiEvents.onClick('#bulkImportSaveReplace', () => {
      menu().hidePopover();
      void this.save();
    });
    UiEvents.onClick('#bulkImportSaveNewMap', () => {
      menu().hidePopover();
      void this.save({ asNew: true });
    });
  }

  refresh(): void {
    const { session } = this.workspace;
    const button = element<HTMLButtonElement>('bulkImportSaveMappings');
    button.hidden = session.step === 'review';
    button.disabled = getUserConnections(session).length === 0;
    if (session.savedMapping) button.setAttribute('popovertarget', menu().id);
    else button.removeAttribute('popovertarget');
  }

  /** False when it isn't open. */
  closeMenu(): boolean {
    const isOpen = menu().matches(':popover-open');
    if (isOpen) menu().hidePopover();
    return isOpen;
  }

  /** Whether there is a mapping that is new or has changed since it was saved. */
  isUnsaved(session: ImportSession): boolean {
    return getUserConnections(session).length > 0 && getMappingSignature(session) !== session.savedMappingSignature;
  }

  /** In the place of the one it came from, unless it shall be a new one. True when it was saved. */
  async save({ asNew = false } = {}): Promise<boolean> {
    if (this.#running) await this.#running;
    const { session } = this.workspace;
    const replaced = asNew ? null : session.savedMapping;
    const title = replaced?.title ?? (await this.#prompt.ask(this.#refusedTitle || getDefaultTitle(session)));
    if (!title || this.workspace.session !== session) return false;
    this.#running = this.#send(session, title, replaced);
    return this.#running.finally(() => (this.#running = null));
  }

  async #send(session: ImportSession, title: string, replaced: ImportSession['savedMapping']): Promise<boolean> {
    const mapping = describeMapping(session);
    this.workspace.say('Saving mappings.');
    const key = this.#unconfirmed.get(session) ?? crypto.randomUUID();
    if (!replaced) this.#unconfirmed.set(session, key);
    const { isDone, message, saved } = await this.mappings.save(
      title,
      mapping,
      replaced ? { id: replaced.id, savedAt: replaced.savedAt } : { key },
    );
    if (isDone && !replaced) this.#unconfirmed.delete(session);
    this.#refusedTitle = isDone || replaced ? '' : title;
    if (isDone && saved) {
      session.savedMapping = saved;
      // What was changed since it was sent isn't saved yet.
      session.savedMappingSignature = signMapping(mapping);
    }
    // They belong to the merchants, and those come with their payments.
    const rest = session.step !== 'headers' && session.upload !== 'uploaded' ? ' Categories are kept once you upload these payments.' : '';
    this.workspace.say(isDone ? `Mappings saved.${rest}` : `Mappings could not be saved. ${message}`, !isDone);
    this.refresh();
    return isDone;
  }
}

function getDefaultTitle({ csvFileName }: ImportSession): string {
  return csvFileName.replace(/\.csv$/i, '').trim() || 'Bank import mapping';
}
