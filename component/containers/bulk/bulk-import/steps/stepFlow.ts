import { UiEvents } from '#core/elements/uiEvents';
import { ringInRed } from '#core/elements/warningRing';
import { pause } from '#core/motion/motion';
import { MappedRows } from '../rows/mappedRows';
import { findMissingCategory, getMerchantGroups, type MissingCategory } from '../rows/merchantGroups';
import { getTargetKeys } from '../session/attributes';
import { getConditionBlockByConditionId, getMiddleBlock } from '../session/items';
import type { ImportWorkspace } from '../workspace';
import { findIncompleteSource, findInvalidRow, findMissingTargets, getMissingTargetsMessage, type IncompleteSource } from './checks';
import { focusStep, onFirstClick, showBusy } from './stepPanels';

/** The page on which merchants get their names and categories. */
interface MerchantStep {
  /** Finds out who the merchants are; answers what the person reads then. */
  resolveMerchants(): Promise<string>;
  showMissing(missing: MissingCategory): void;
}

/** From one step to the next, once nothing is missing. */
export class StepFlow {
  #isBusy = false;

  constructor(
    private readonly workspace: ImportWorkspace,
    private readonly merchants: MerchantStep,
  ) {}

  attach(): void {
    UiEvents.onClick('#bulkImportNext', () => this.showCategoryMapping());
    onFirstClick('#bulkImportFinishReview', () => this.showReviewPage());
    UiEvents.onClick('#bulkImportBack', () => this.showPreviousStep());
  }

  async showCategoryMapping(): Promise<void> {
    const { session } = this.workspace;
    if (this.#isBusy || session.step !== 'headers') return;
    const incomplete = findIncompleteSource(session);
    if (incomplete) return this.#showIncomplete(incomplete);
    const missing = findMissingTargets(session);
    if (missing.length) {
      for (const key of missing.flatMap(getTargetKeys)) ringAll(`#bulkImportAttributeList [data-bulk-import-target="${key}"]`);
      return this.workspace.say(getMissingTargetsMessage(missing), true);
    }
    await this.#prepare('Preparing categories', async () => {
      const status = await this.merchants.resolveMerchants();
      // Another file may lie there by now, or none.
      if (this.workspace.session !== session || session.step !== 'headers') return;
      session.step = 'categories';
      this.workspace.render();
      focusStep(session);
      this.workspace.say(status);
    });
  }

  async showReviewPage(): Promise<void> {
    const { session } = this.workspace;
    if (this.#isBusy || session.step !== 'categories') return;
    const rows = new MappedRows(session);
    const missing = findMissingCategory(session, getMerchantGroups(session, rows));
    if (missing) {
      this.merchants.showMissing(missing);
      const isSpending = missing.mode === 'spending';
      return this.workspace.say(`Choose ${isSpending ? 'a spending' : 'an income'} category for ${missing.group.name}.`, true);
    }
    const problem = findInvalidRow(rows);
    if (problem) return this.workspace.say(problem, true);
    await this.#prepare('Preparing review', () => {
      session.step = 'review';
      this.workspace.render();
      focusStep(session);
      const { length } = rows.visible;
      this.workspace.say(`Review ${length} imported transaction${length === 1 ? '' : 's'}.`);
    });
  }

  showPreviousStep(): void {
    const { session } = this.workspace;
    const isReview = session.step === 'review';
    session.step = isReview ? 'categories' : 'headers';
    this.workspace.render();
    focusStep(session);
    this.workspace.say(isReview ? 'Back to category mapping.' : 'Back to header mapping.');
  }

  async #prepare(text: string, work: () => void | Promise<void>): Promise<void> {
    const { session } = this.workspace;
    this.#isBusy = true;
    showBusy(text);
    // The page says so before it stops to work.
    await pause(32);
    try {
      if (this.workspace.session === session) await work();
    } catch (failure) {
      console.error(failure);
      this.workspace.say('Bulk import page could not load.', true);
    } finally {
      this.#isBusy = false;
      showBusy('');
    }
  }

  #showIncomplete({ source, message }: IncompleteSource): void {
    const { session } = this.workspace;
    const block = getConditionBlockByConditionId(session, source) ?? getMiddleBlock(session, source);
    if (block?.collapsed) {
      block.collapsed = false;
      this.workspace.render();
    }
    const id = CSS.escape(source);
    const marks = ['condition-input', 'label-input', 'region-label-input'].map((mark) => `[data-bulk-import-${mark}="${id}"]`);
    // Without a field to fill in, it is the line that is wrong.
    ringAll(marks.join()) || ringAll(`[data-bulk-import-source-node="${id}"]`);
    this.workspace.say(message, true);
  }
}

/** Shows where something is missing and puts the focus there. */
function ringAll(selector: string): boolean {
  const fields = [...document.querySelectorAll<HTMLElement>(selector)];
  fields.forEach((field) => ringInRed(field));
  fields[0]?.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'smooth' });
  fields[0]?.focus({ preventScroll: true });
  return fields.length > 0;
}
