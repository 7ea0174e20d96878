import { html, type Markup } from '#core/markup';

/** Where lines begin. */
export function sourceNode(id: string, name: string, isConnected: boolean): Markup {
  return html`<button
    class="bulkImportNode${isConnected ? ' isConnectionDeleteNode' : ''}"
    type="button"
    data-bulk-import-source-node="${id}"
    aria-label="Line from ${name}"
  ></button>`;
}

/** Where lines end. */
export function targetNode(id: string, name: string, isConnected: boolean): Markup {
  return html`<button
    class="bulkImportNode bulkImportTargetNode${isConnected ? ' isConnectionDeleteNode' : ''}"
    type="button"
    data-bulk-import-target-node="${id}"
    aria-label="Line to ${name}"
  ></button>`;
}

export function deleteButton(type: string, id: string, label: string): Markup {
  return html`<button
    class="link bulkImportBoxDelete"
    type="button"
    data-bulk-import-delete-type="${type}"
    data-bulk-import-delete-id="${id}"
    aria-label="Delete ${label}"
  >
    <i class="icon-clear"></i>
  </button>`;
}

/** By which a block is moved. */
export function grip(kind: 'header' | 'condition', id: string, label: string): Markup {
  const handle = kind === 'header' ? html`data-bulk-import-header-drag="${id}"` : html`data-bulk-import-condition-drag="${id}"`;
  return html`<button class="bulkImportGrip" type="button" ${handle} aria-label="${label}"><i class="icon-grip-vertical"></i></button>`;
}

export function blockToggle({ id, collapsed }: { id: string; collapsed: boolean }, label: string): Markup {
  return html`<button
    class="link bulkImportBlockToggle"
    type="button"
    data-bulk-import-block-toggle="${id}"
    aria-label="${collapsed ? 'Show' : 'Hide'} ${label}"
    aria-expanded="${!collapsed}"
  >
    <i class="icon-down"></i>
  </button>`;
}
