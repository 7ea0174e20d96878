import { UiEvents } from '#core/elements/uiEvents';
import type { BlockCondition, ConditionBlock, ImportSession } from '../session/importSession';
import {
  getCondition,
  getConditionBlock,
  getLabelBlock,
  getMiddleBlock,
  getVisibleConditionBlocks,
  getVisibleLabelBlocks,
} from '../session/items';
import { createLabelBlock, getLabelBlockConfig, getNextMiddleBlockPosition, setLabelBlockValues } from '../session/labels';
import type { ImportWorkspace } from '../workspace';

/** What people do to IF and label blocks, but for lines and places. */
export class BlockEdits {
  constructor(
    private readonly workspace: ImportWorkspace,
    private readonly onFold: () => void,
  ) {}

  get #session(): ImportSession {
    return this.workspace.session;
  }

  attach(list: HTMLElement): void {
    UiEvents.onClick('#bulkImportAddConditionBlock', () => this.addConditionBlock());
    UiEvents.onClick('#bulkImportAddLabelBlock', () => this.addLabelBlock());
    UiEvents.onClick('.bulkImportConditionAdd', (_event, { dataset }) => this.#addCondition(dataset.bulkImportConditionAdd!));
    UiEvents.onClick('.bulkImportBlockToggle', (_event, toggle) => this.#fold(toggle));
    UiEvents.onClick('.bulkImportRegionLabelAdd', (_event, { dataset }) => this.#addRegion(dataset.bulkImportRegionLabelAdd!));
    UiEvents.onClick('.bulkImportRegionLabelRemove', (_event, { dataset }) =>
      this.#changeRegions(dataset.bulkImportRegionLabelRemove!, (regions) =>
        regions.toSpliced(Number(dataset.bulkImportRegionLabelIndex), 1),
      ),
    );
    for (const type of ['change', 'input']) list.addEventListener(type, ({ target }) => this.#edit(target as HTMLInputElement, type));
  }

  addConditionBlock(): void {
    const id = `if_${this.#session.conditionBlockIndex++}`;
    const block: ConditionBlock = { id, position: this.#nextPosition(), collapsed: false, conditions: [createCondition(id, 0)] };
    this.#session.conditionBlocks.push(block);
    this.workspace.render();
    showBlock(id);
  }

  addLabelBlock(): void {
    const id = `label_${this.#session.labelBlockIndex++}`;
    this.#session.labelBlocks.push(createLabelBlock(id, { position: this.#nextPosition() }));
    this.workspace.render();
    showBlock(id);
  }

  #nextPosition() {
    return getNextMiddleBlockPosition([...getVisibleConditionBlocks(this.#session), ...getVisibleLabelBlocks(this.#session)]);
  }

  #addCondition(blockId: string): void {
    const block = getConditionBlock(this.#session, blockId);
    if (!block) return;
    // Those that were deleted before the mapping was saved have left gaps.
    const last = Number(block.conditions.at(-1)?.id.split('::').at(-1) ?? -1);
    const condition = createCondition(blockId, last + 1);
    block.conditions.push(condition);
    block.collapsed = false;
    this.workspace.render();
    document.querySelector<HTMLElement>(`[data-bulk-import-condition-input="${condition.id}"]`)?.focus({ preventScroll: true });
  }

  #fold(toggle: HTMLElement): void {
    const block = getMiddleBlock(this.#session, toggle.dataset.bulkImportBlockToggle!);
    if (!block) return;
    block.collapsed = !block.collapsed;
    toggle.ariaExpanded = String(!block.collapsed);
    toggle.ariaLabel = toggle.ariaLabel!.replace(/^\w+/, block.collapsed ? 'Show' : 'Hide');
    toggle.closest('.bulkImportConditionBlock')!.classList.toggle('isCollapsed', block.collapsed);
    this.onFold();
  }

  #addRegion(id: string): void {
    const block = getLabelBlock(this.#session, id);
    const next = block && getLabelBlockConfig(this.#session, block).options.find((option) => !block.values.includes(option));
    if (next) this.#changeRegions(id, (regions) => [...regions, next]);
  }

  #changeRegions(id: string, change: (regions: readonly string[]) => string[]): void {
    const block = getLabelBlock(this.#session, id);
    if (!block) return;
    setLabelBlockValues(block, change(block.values));
    this.workspace.render();
  }

  #edit(field: HTMLInputElement, type: string): void {
    const { dataset, value } = field;
    const condition = getCondition(this.#session, dataset.bulkImportConditionInput ?? '');
    const label = getLabelBlock(this.#session, dataset.bulkImportLabelInput ?? '');
    if (condition) {
      const boundary = dataset.bulkImportConditionDateBoundary;
      const empty = { value: '', from: '', to: '' };
      if (!boundary) Object.assign(condition, empty, { value });
      else Object.assign(condition, { value: '', [boundary]: value });
    } else if (label) {
      setLabelBlockValues(label, [value]);
    } else if (dataset.bulkImportRegionLabelInput && type === 'change') {
      const index = Number(dataset.bulkImportRegionLabelIndex);
      this.#changeRegions(dataset.bulkImportRegionLabelInput, (regions) => regions.with(index, value));
    } else {
      return;
    }
    this.workspace.refresh();
  }
}

function createCondition(blockId: string, index: number): BlockCondition {
  return { id: `${blockId}::condition::${index}`, value: '', from: '', to: '' };
}

function showBlock(id: string): void {
  const block = document.querySelector<HTMLElement>(`[data-bulk-import-condition-block="${id}"]`);
  block?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  block?.querySelector<HTMLElement>('custom-select, .bulkImportNode')?.focus({ preventScroll: true });
}
