import { html, type Markup } from '#core/markup';
import { getTargetLabel } from '../session/attributes';
import { getConditionBlockConditionConfig, type ConditionConfig } from '../session/conditions';
import { getConnectionSources, getConnectionTargets } from '../session/connections';
import type { BlockCondition, ConditionBlock, CsvHeader, ImportSession, Position } from '../session/importSession';
import { getConditionEntryId, getVisibleConditions } from '../session/items';
import { blockToggle, deleteButton, grip, sourceNode, targetNode } from './blockParts';

const round = (value: number) => Math.round(value * 100) / 100;

/** A narrower window than the one it was drawn in shows all of it too, and changes nothing. */
export function getHeaderBlockTransform({ x, y }: Position): string {
  return `translate(clamp(0px, ${round(x)}px, 100cqw - 100%), ${round(y)}px)`;
}

/** IF and label blocks are placed from the middle of the canvas, so that they keep their place in a wider window. */
export function getMiddleBlockTransform({ x, y }: Position): string {
  return `translate(calc(-50% + clamp(50% - 50cqw, ${round(x)}px, 50cqw - 50%)), ${round(y)}px)`;
}

export function headerBlock(session: ImportSession, { id, label, rowValues }: CsvHeader, position: Position): Markup {
  const targets = getConnectionTargets(session, id);
  const isConnected = targets.length > 0;
  const reached = targets.map((target) => getTargetLabel(target) ?? 'IF block').join(' and ');
  return html`<div
    class="bulkImportHeaderBlock"
    data-bulk-import-header-entry="${id}"
    data-bulk-import-header-block="${id}"
    style="transform: ${getHeaderBlockTransform(position)}"
  >
    <div class="bulkImportBox bulkImportHeaderBox${isConnected ? ' isConnected' : ''}" data-bulk-import-source="${id}">
      ${grip('header', id, 'Move CSV header')}
      <span class="bulkImportBoxLabel" title="${label}">${label}</span>
      <button
        class="link bulkImportBoxView"
        type="button"
        data-bulk-import-view-source="${id}"
        aria-label="View unique values for ${label}"
        ${rowValues.length ? '' : 'disabled'}
      >
        View
      </button>
      ${deleteButton('header', id, label)} ${sourceNode(id, reached ? `${label} to ${reached}` : label, isConnected)}
    </div>
  </div>`;
}

export function conditionBlock(session: ImportSession, block: ConditionBlock): Markup {
  const entry = getConditionEntryId(block);
  const isMapped = getConnectionSources(session, entry).length > 0;
  const config = getConditionBlockConditionConfig(session, block);
  const states = `${isMapped ? ' isMappedTarget' : ''}${block.collapsed ? ' isCollapsed' : ''}`;
  return html`<div
    class="bulkImportConditionBlock${states}"
    data-bulk-import-condition-block="${block.id}"
    style="transform: ${getMiddleBlockTransform(block.position)}"
  >
    <div class="bulkImportBlockBar" data-bulk-import-target="${entry}">
      ${targetNode(entry, 'IF block', isMapped)} ${blockToggle(block, 'IF block')} ${grip('condition', block.id, 'Move IF block')}
      <b class="bulkImportBoxLabel">IF Block</b>
      <button class="link bulkImportConditionAdd" type="button" data-bulk-import-condition-add="${block.id}" aria-label="Add condition">
        <i class="icon-plus"></i>Condition
      </button>
      ${deleteButton('conditionBlock', block.id, 'IF Block')}
    </div>
    <div class="bulkImportBlockContent">
      <div>${getVisibleConditions(session, block).map((condition) => conditionRow(session, condition, config))}</div>
    </div>
  </div>`;
}

function conditionRow(session: ImportSession, condition: BlockCondition, config: ConditionConfig): Markup {
  const { id } = condition;
  const targets = getConnectionTargets(session, id);
  const isDate = config.kind === 'date';
  // A range of days that leads to the date needs no words.
  const prefix = isDate && targets.includes('date') ? '' : html`<span class="bulkImportPrefix">${config.prefix}</span>`;
  return html`<div
    class="bulkImportConditionRow${isDate ? ' isDateRangeCondition' : ''}${targets.length ? ' isConnected' : ''}"
    data-bulk-import-source="${id}"
  >
    ${prefix} ${isDate ? dateRange(condition) : conditionSelect(condition, config)} ${deleteButton('condition', id, 'condition')}
    ${sourceNode(id, 'condition', targets.length > 0)}
  </div>`;
}

function conditionSelect({ id, value }: BlockCondition, { options, placeholder }: ConditionConfig): Markup {
  return html`<custom-select
    data-bulk-import-condition-input="${id}"
    aria-label="IF condition value"
    value="${value}"
    placeholder="${options.length ? placeholder : 'Connect a header first'}"
    ${options.length ? '' : 'disabled'}
    >${options.map(({ rawValue, label }) => html`<option value="${rawValue}">${label}</option>`)}</custom-select
  >`;
}

function dateRange({ id, from, to }: BlockCondition): Markup {
  const field = (boundary: 'from' | 'to', name: string, value: string) =>
    html`<custom-date
      data-bulk-import-condition-input="${id}"
      data-bulk-import-condition-date-input="${id}"
      data-bulk-import-condition-date-boundary="${boundary}"
      aria-label="${name} date"
      placeholder="${name}"
      may-be-empty
      value="${value}"
    ></custom-date>`;
  return html`<span class="bulkImportDateRange" role="group" aria-label="IF date range"
    >${field('from', 'From', from)}${field('to', 'To', to)}</span
  >`;
}
