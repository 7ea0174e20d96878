import { html, type Markup } from '#core/markup';
import { getHeaderMappingAttributes } from '../session/attributes';
import { getConnectionSources } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { targetNode } from './blockParts';

/** What lines can lead to. */
export function attributeBoxes(session: ImportSession): Markup {
  const box = (className: string, { key, label }: { key: string; label: string }) => {
    const isMapped = getConnectionSources(session, key).length > 0;
    return html`<div class="${className}${isMapped ? ' isMappedTarget' : ''}" data-bulk-import-target="${key}">
      ${targetNode(key, label, isMapped)}<span class="bulkImportBoxLabel">${label}</span>
    </div>`;
  };
  const attributes = getHeaderMappingAttributes().map((attribute) =>
    attribute.children
      ? html`<div class="bulkImportAttributeGroupBox bulkImportLedgerBox" role="group" aria-label="${attribute.label}">
          <p class="caption">${attribute.label}</p>
          ${attribute.children.map((child) => box('bulkImportLedgerChild', child))}
        </div>`
      : box('bulkImportBox bulkImportAttributeBox', attribute),
  );
  return html`${attributes}`;
}
