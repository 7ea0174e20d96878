import { renderVirtualList, VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { normaliseCsvValueKey } from '../reading/valueKey';
import { getFileNotes } from '../rows/fileNotes';
import { MappedRows } from '../rows/mappedRows';
import { showNote } from '../steps/stepPanels';
import type { ImportWorkspace } from '../workspace';
import { previewRow, previewEmpty } from './previewTemplates';

/** The first of a merchant's rows, and how many there are. */
interface PreviewGroup {
  rowIndex: number;
  quantity: number;
}

const element = (id: string) => document.getElementById(id)!;

/** Shows beside the lines what would be imported now. */
export class PreviewPane {
  #frame = 0;

  constructor(private readonly workspace: Pick<ImportWorkspace, 'session'>) {}

  /** Once for all changes of a moment, and after what caused them has been drawn. */
  schedule(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => {
      this.#frame = requestAnimationFrame(() => this.render());
    });
  }

  render(): void {
    const { session } = this.workspace;
    if (session.step !== 'headers') return;
    const rows = new MappedRows(session);
    const groups = getVisiblePreviewGroups(rows);
    const left = session.rowCount - rows.visible.length;
    element('bulkImportPreviewMeta').textContent = getPreviewMetaLabel(groups.length, rows.visible.length, left);
    showNote('bulkImportPreviewNote', getFileNotes(session, rows));
    const empty = session.rowCount ? 'No transactions to preview.' : 'Add a CSV file to preview mappings.';
    VirtualListRegistry.ROW.BULK_IMPORT_PREVIEW = groups.length
      ? { length: groups.length, markup: (index) => previewRow(rows, groups[index].rowIndex, groups[index].quantity) }
      : [previewEmpty(empty)];
    renderVirtualList('BULK_IMPORT_PREVIEW', 'bulkImportPreviewList', 'bulkImportPreviewContent');
  }
}

function getVisiblePreviewGroups(rows: MappedRows): PreviewGroup[] {
  const groups: PreviewGroup[] = [];
  const byText = new Map<string, PreviewGroup>();
  const byName = new Map<string, PreviewGroup>();
  for (const row of rows.visible) {
    const merchant = rows.getText('merchant', row);
    const name = merchant && (byText.get(merchant) ?? byName.get(normaliseCsvValueKey(merchant)));
    if (name) {
      name.quantity += 1;
      byText.set(merchant, name);
      continue;
    }
    const group = { rowIndex: row, quantity: 1 };
    groups.push(group);
    if (!merchant) continue;
    byText.set(merchant, group);
    byName.set(normaliseCsvValueKey(merchant), group);
  }
  return groups;
}

function getPreviewMetaLabel(groups: number, rows: number, left: number): string {
  const transactions = rows === 0 ? 'No transactions' : rows === 1 ? '1 transaction' : `${rows} transactions`;
  const merchants = groups === 1 ? '1 unique merchant' : `${groups} unique merchants`;
  const text = groups === rows ? transactions : `${merchants} - ${transactions}`;
  return left ? `${text}, ${left === 1 ? '1 row stays' : `${left} rows stay`} out` : text;
}
