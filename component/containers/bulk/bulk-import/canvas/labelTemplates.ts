import { html, type Markup } from '#core/markup';
import { getConnectionTargets } from '../session/connections';
import type { ImportSession, LabelBlock } from '../session/importSession';
import { getLabelBlockConfig, getLabelBlockTitle, type LabelBlockConfig } from '../session/labels';
import { blockToggle, deleteButton, grip, sourceNode } from './blockParts';
import { getMiddleBlockTransform } from './blockTemplates';

export function labelBlock(session: ImportSession, block: LabelBlock): Markup {
  const title = getLabelBlockTitle(session, block);
  const isConnected = getConnectionTargets(session, block.id).length > 0;
  const config = getLabelBlockConfig(session, block);
  // On a ledger, the line alone says everything.
  const control = config.type === 'text' && isConnected ? '' : labelControl(block, config);
  const states = `${isConnected ? ' isConnected' : ''}${block.collapsed ? ' isCollapsed' : ''}`;
  return html`<div
    class="bulkImportConditionBlock bulkImportLabelBlock${states}"
    data-bulk-import-condition-block="${block.id}"
    data-bulk-import-label-block="${block.id}"
    style="transform: ${getMiddleBlockTransform(block.position)}"
  >
    <div class="bulkImportBlockBar">
      ${blockToggle(block, title)} ${grip('condition', block.id, 'Move label')}
      <b class="bulkImportBoxLabel">${title}</b>
      ${deleteButton('labelBlock', block.id, title)} ${sourceNode(block.id, `${title} label`, isConnected)}
    </div>
    <div class="bulkImportBlockContent"><div>${control}</div></div>
  </div>`;
}

function labelControl({ id, text, value, values }: LabelBlock, { type, label, placeholder, options }: LabelBlockConfig): Markup {
  switch (type) {
    case 'text':
      return html`<p class="bulkImportLabelText muted">${text}</p>`;
    case 'textarea':
      return html`<textarea data-bulk-import-label-input="${id}" rows="2" placeholder="${placeholder}" aria-label="${label}">
${value}</textarea
      >`;
    case 'select':
      return html`<custom-select
        data-bulk-import-label-input="${id}"
        aria-label="${label}"
        placeholder="${placeholder}"
        value="${options.includes(value) ? value : ''}"
        >${optionList(options)}</custom-select
      >`;
    case 'region-list':
      return html`${values.map((region, index) => regionRow(id, region, index, { label, placeholder, options }))}<button
          class="link bulkImportRegionLabelAdd"
          type="button"
          data-bulk-import-region-label-add="${id}"
          aria-label="Add region"
          ${values.length < options.length ? '' : 'disabled'}
        >
          <i class="icon-plus"></i><span>Region</span>
        </button>`;
  }
}

const optionList = (options: readonly string[]) => options.map((option) => html`<option value="${option}">${option}</option>`);

function regionRow(id: string, region: string, index: number, config: Omit<LabelBlockConfig, 'type'>): Markup {
  const remove = html`<button
    class="link bulkImportRegionLabelRemove"
    type="button"
    data-bulk-import-region-label-remove="${id}"
    data-bulk-import-region-label-index="${index}"
    aria-label="Remove region"
  >
    <i class="icon-clear"></i>
  </button>`;
  return html`<div class="bulkImportRegionRow">
    <custom-select
      data-bulk-import-region-label-input="${id}"
      data-bulk-import-region-label-index="${index}"
      aria-label="${config.label}"
      placeholder="${config.placeholder}"
      value="${region}"
      >${optionList(config.options)}</custom-select
    >
    ${index === 0 ? '' : remove}
  </div>`;
}
