import { bindBridge } from '#core/hostBridge';
import { UserState } from '#core/state/userState';
import { decodeFileText } from '#domain/fileText';
import type { SavedMapping } from '#domain/savedMapping';
import { readCsvTable } from '../reading/csvColumns';
import { findDoubt } from '../reading/doubts';
import type { LoadedFile } from '../session/loadedFile';
import type { ImportWorkspace } from '../workspace';

/** A file from wherever it came. */
interface CsvFilePayload {
  name: string;
  size: number;
  text: string;
  type?: string;
}

const maxFileBytes = 10 * 1024 * 1024;

/** Gets a file from the host's dialog, the page's own or a drop, and reads it. */
export class FileIntake {
  #isChoosing = false;
  /** For the file that the page's own dialog brings. */
  #mapping: SavedMapping | null = null;

  constructor(
    private readonly workspace: Pick<ImportWorkspace, 'say'>,
    /** False when the file on the screen stays. */
    private readonly onLoad: (name: string, file: LoadedFile, mapping: SavedMapping | null) => Promise<boolean>,
    private readonly showBusy: (text: string) => void,
  ) {}

  /** `findMapping` tells how a file is mapped that is dropped on an element. */
  attach(dialog: HTMLElement, findMapping: (target: Element) => SavedMapping | null): void {
    const field = getFileField();
    field.addEventListener('change', () => void this.loadCsvFile(field.files?.[0], this.#mapping));
    dialog.addEventListener('dragover', (event) => {
      if (!event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'copy';
    });
    dialog.addEventListener('drop', (event) => {
      if (!event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      const file = [...event.dataTransfer.files].find(isCsvFile);
      if (file) void this.loadCsvFile(file, findMapping(event.target as Element));
      else this.workspace.say('Drop a CSV file.', true);
    });
  }

  /** The file is mapped as the given one was. Without a file, nothing stays chosen. */
  async openFilePicker(mapping: SavedMapping | null = null): Promise<void> {
    const open = bindBridge('bulkImportCsv', 'open');
    if (!open) {
      this.#mapping = mapping;
      return getFileField().click();
    }
    if (this.#isChoosing) return;
    this.#isChoosing = true;
    this.showBusy('Opening file picker');
    try {
      const result = await open(UserState.REGION);
      if ('error' in result) this.workspace.say(result.error, true);
      else if ('file' in result) await this.loadCsvFilePayload(result.file, mapping);
    } catch {
      this.workspace.say('Unable to open this CSV file.', true);
    } finally {
      this.#isChoosing = false;
      this.showBusy('');
    }
  }

  /** A file that can't be used leaves the one on the screen alone. */
  async loadCsvFilePayload(payload: CsvFilePayload, mapping: SavedMapping | null = null): Promise<void> {
    if (!this.#accepts(payload)) return;
    if (payload.text.includes('\0'))
      return this.workspace.say('This file isn’t plain text. Save it as "CSV UTF-8" and open it again.', true);
    const table = readCsvTable(payload.text);
    if (!table.headers.length) return this.workspace.say('No CSV headers were found.', true);
    const doubt = findDoubt(payload.text, table);
    const isLoaded = await this.onLoad(payload.name, { ...table, doubt }, mapping);
    if (isLoaded && doubt) this.workspace.say(doubt, true);
  }

  async loadCsvFile(file: File | undefined, mapping: SavedMapping | null = null): Promise<void> {
    try {
      if (file && this.#accepts(file)) {
        const { name, size, type } = file;
        const text = decodeFileText(new Uint8Array(await file.arrayBuffer()), UserState.REGION);
        await this.loadCsvFilePayload({ name, size, type, text }, mapping);
      }
    } catch {
      this.workspace.say('Unable to read this CSV file.', true);
    } finally {
      // The same file can be chosen again.
      getFileField().value = '';
    }
  }

  #accepts(file: Pick<CsvFilePayload, 'name' | 'size' | 'type'>): boolean {
    const problem = isCsvFile(file) ? file.size > maxFileBytes && 'Choose a CSV file smaller than 10 MB.' : 'Choose a CSV file.';
    if (problem) this.workspace.say(problem, true);
    return !problem;
  }
}

const getFileField = () => document.getElementById('bulkImportFile') as HTMLInputElement;

function isCsvFile({ name, type = '' }: Pick<CsvFilePayload, 'name' | 'type'>): boolean {
  return name.toLowerCase().endsWith('.csv') || type.toLowerCase().includes('csv');
}
