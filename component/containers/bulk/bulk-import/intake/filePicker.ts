import { UiElement } from '#core/elements/element';
import { html } from '#core/markup';

const slots = 3;

/** What there is to begin with: for now, always a new mapping. */
export function renderFilePicker(): void {
  const markup = Array.from({ length: slots }, (_, index) => savedMappingPlaceholder(index));
  UiElement.getId('bulkImportSavedMappingsGrid').html(html`${markup}`);
}

const savedMappingPlaceholder = (index: number) => html`<button
  class="bulkImportMappingSlot"
  type="button"
  data-bulk-import-saved-mapping-new="${index}"
  aria-label="Create new saved mapping"
>
  <b>New Map</b><span class="muted">Create</span>
</button>`;
