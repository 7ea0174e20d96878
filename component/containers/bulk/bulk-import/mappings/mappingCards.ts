import { html, type Markup } from '#core/markup';
import type { SavedMapping } from '#domain/savedMapping';
import { mappingPicture } from './mappingPicture';

const day: Intl.DateTimeFormatOptions = { day: '2-digit', month: 'short', year: 'numeric' };

export function mappingCard(mapping: SavedMapping): Markup {
  const { id, title, savedAt } = mapping;
  const time = Date.parse(savedAt);
  return html`<article class="bulkImportMappingCard" data-mapping="${id}">
    <button class="bulkImportMappingFrame" type="button" data-bulk-import-saved-mapping="${id}" aria-label="Open ${title}" tabindex="-1">
      ${mappingPicture(mapping)}
    </button>
    <div>
      <button type="button" data-bulk-import-saved-mapping="${id}">
        <b title="${title}">${title}</b><span class="muted">${Number.isNaN(time) ? 'Saved' : new Date(time).toLocaleDateString('en-GB', day)}</span>
      </button>
      <button class="button-icon" type="button" data-bulk-import-saved-mapping-delete="${id}" aria-label="Delete ${title}">
        <i class="icon-clear"></i>
      </button>
    </div>
  </article>`;
}

/** Where nothing is saved yet it says what comes next. */
export function mappingPlaceholder(isOnly: boolean): Markup {
  return html`<button class="bulkImportMappingFrame isEmpty" type="button" data-bulk-import-saved-mapping-new>
    <b>New Map</b><span class="muted">${isOnly ? 'Choose a CSV file from your bank, or drop it here.' : 'Create'}</span>
  </button>`;
}
