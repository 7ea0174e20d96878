import { bindBridge } from '#core/hostBridge';
import { readCsvTable, type CsvTable } from '../reading/csvColumns';
import type { SavedMapping } from '#domain/savedMapping';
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
    private readonly onLoad: (name: string, table: CsvTable, mapping: SavedMapping | null) => Promise<boolean>,
    private readonly showBusy: (text: string) => void,
  ) {}

  attach(dialog: HTMLElement): void {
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
      if (file) void this.loadCsvFile(file);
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
      const result = await open();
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
    if (payload.text.includes('\0')) return this.workspace.say(`This file isn't plain text. ${saveAsUtf8}`, true);
    const table = readCsvTable(payload.text);
    if (!table.headers.length) return this.workspace.say('No CSV headers were found.', true);
    const doubt = (await this.onLoad(payload.name, table, mapping)) && findDoubt(payload.text, table);
    if (doubt) this.workspace.say(doubt, true);
  }

  async loadCsvFile(file: File | undefined, mapping: SavedMapping | null = null): Promise<void> {
    try {
      if (file && this.#accepts(file)) {
        const { name, size, type } = file;
        await this.loadCsvFilePayload({ name, size, type, text: await file.text() }, mapping);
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

const saveAsUtf8 = 'Save it as "CSV UTF-8" and open it again.';

/** What the bank most likely meant otherwise than it was read. */
function findDoubt(text: string, { headers: [first, second], rowCount, overfull }: CsvTable): string {
  if (text.includes('\uFFFD')) return `Some letters of this file can't be read. ${saveAsUtf8}`;
  const [sign] = second ? [] : (/[;\t|]/.exec(first.label) ?? []);
  if (sign) {
    const fix = sign === '\t' ? 'Save it with commas and open it again.' : `Put a line "sep=${sign}" above all others and open it again.`;
    return `This file parts its columns by ${sign === '\t' ? 'tabs' : `"${sign}"`}, not by commas. ${fix}`;
  }
  if (!overfull.length) return '';
  if (overfull.length >= rowCount / 2)
    return "This file's first row doesn't name its columns. Delete what stands above their names and open it again.";
  const rows = overfull.length === 1 ? 'A row has' : `${overfull.length} rows have`;
  const example = overfull[0].join(',').slice(0, 60);
  return `${rows} more values than there are columns, so amounts may be wrong: "${example}". Put quotes around values that hold a comma and open the file again.`;
}

const getFileField = () => document.getElementById('bulkImportFile') as HTMLInputElement;

function isCsvFile({ name, type = '' }: Pick<CsvFilePayload, 'name' | 'type'>): boolean {
  return name.toLowerCase().endsWith('.csv') || type.toLowerCase().includes('csv');
}
