import { fullTourKey } from '#containers/product-tour/tourCatalogue';
import { html, type Markup } from '#core/markup';
import type { HelpTourGroup } from './tourGroups';

function helpTourOption({ key, label, description }: HelpTourGroup['options'][number], position: number): Markup {
  const isPrimary = key === fullTourKey;
  return html`<button class="helpTourButton${isPrimary ? ' helpTourButtonPrimary' : ''}" type="button" data-tour-scope="${key}">
    <span class="userCatIndex">${String(position).padStart(2, '0')}</span>
    <span class="helpTourCopy"><b>${label}</b><small class="caption">${description}</small></span>
    <i class="${isPrimary ? 'icon-arrow-right' : 'icon-docs'}"></i>
  </button>`;
}

export function helpTourGroup({ key, label, description, options }: HelpTourGroup): Markup {
  return html`<section class="helpTourGroup settingsSection" data-tour-group="${key}">
    <header>
      <h2>${label} <span class="muted">${options.length}</span></h2>
      <p class="caption">${description}</p>
    </header>
    <div class="helpTours">${options.map((option, index) => helpTourOption(option, index + 1))}</div>
  </section>`;
}
