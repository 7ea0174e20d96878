import { UiElement } from '#core/elements/element';
import { html } from '#core/markup';
import type { ImportSession } from '../session/importSession';
import { getVisibleConditionBlocks, getVisibleHeaders, getVisibleLabelBlocks } from '../session/items';
import { rememberFocus } from '../rememberFocus';
import type { ImportPage, ImportWorkspace } from '../workspace';
import { attributeBoxes } from './attributeTemplates';
import { BlockEdits } from './blockEdits';
import { BlockMoves } from './blockMoves';
import { conditionBlock, getMiddleBlockTransform, headerBlock } from './blockTemplates';
import { alignLabels, getHeaderBlockPosition } from './canvasLayout';
import { labelBlock } from './labelTemplates';
import { LineLayer } from './lineLayer';
import { LineTool } from './lineTool';

/** As long as a block takes to fold. */
const foldMs = 260;
const canvasMargin = 20;

const element = (id: string) => document.getElementById(id)!;

/** Where lines lead from the columns of a file to what they mean. */
export class MappingPage implements ImportPage {
  readonly #lines = new LineLayer(() => this.workspace.session);
  readonly #lineTool: LineTool;
  readonly #edits: BlockEdits;
  readonly #moves = new BlockMoves(
    () => this.workspace.session,
    () => this.#lines.schedule(),
  );

  constructor(private readonly workspace: ImportWorkspace) {
    this.#lineTool = new LineTool(workspace, this.#lines);
    this.#edits = new BlockEdits(workspace, () => this.#followFolding());
  }

  attach(): void {
    const list = element('bulkImportConditionList');
    this.#lineTool.attach(element('bulkImportMapper'));
    this.#moves.attach(list);
    this.#edits.attach(list);
    new ResizeObserver(() => requestAnimationFrame(() => this.workspace.session.step === 'headers' && this.#layOut())).observe(
      element('bulkImportMapper'),
    );
  }

  render(): void {
    const { session } = this.workspace;
    const returnFocus = rememberFocus(element('bulkImportMapper'));
    this.#lineTool.reset();
    element('bulkImportTitle').textContent = 'CSV Headers';
    element('bulkImportTargetTitle').textContent = 'Lumeto Attributes';
    element('bulkImportTargetMeta').textContent = 'Fixed transaction fields';
    element('bulkImportHeaderCount').textContent = getHeaderCountLabel(session);
    const list = new UiElement(element('bulkImportConditionList'));
    list.html(html`${getVisibleHeaders(session).map((header) => headerBlock(session, header, getHeaderBlockPosition(session, header)))}
    ${getVisibleConditionBlocks(session).map((block) => conditionBlock(session, block))}
    ${getVisibleLabelBlocks(session).map((block) => labelBlock(session, block))}`);
    new UiElement(element('bulkImportAttributeList')).html(attributeBoxes(session));
    this.#layOut();
    returnFocus();
  }

  /** False when no line is in hand. */
  dropLine(): boolean {
    return this.#lineTool.drop();
  }

  #layOut(): void {
    const { session } = this.workspace;
    const list = element('bulkImportConditionList');
    alignLabels(session, list);
    for (const { id, position } of session.labelBlocks) {
      const block = list.querySelector<HTMLElement>(`[data-bulk-import-label-block="${CSS.escape(id)}"]`);
      if (block) block.style.transform = getMiddleBlockTransform(position);
    }
    const top = list.getBoundingClientRect().top;
    const lowestOf = (blocks: Iterable<Element>) =>
      Math.ceil(Math.max(0, ...Array.from(blocks, (block) => block.getBoundingClientRect().bottom - top)));
    list.style.minHeight = `${lowestOf(list.children) + canvasMargin}px`;
    element('bulkImportHeaderList').style.setProperty('--columns-height', `${lowestOf(list.querySelectorAll('.bulkImportHeaderBlock'))}px`);
    this.#lines.render();
  }

  /** Lines stay with their nodes while a block opens or closes. */
  #followFolding(): void {
    const start = performance.now();
    const follow = () => {
      this.#lines.render();
      if (performance.now() - start < foldMs) requestAnimationFrame(follow);
      else this.#layOut();
    };
    follow();
  }
}

function getHeaderCountLabel(session: ImportSession): string {
  const { length } = getVisibleHeaders(session);
  if (length === 0) return session.headers.length ? 'No imported headers' : 'Add a CSV file';
  return length === 1 ? '1 imported header' : `${length} imported headers`;
}
