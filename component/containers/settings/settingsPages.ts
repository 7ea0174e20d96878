import { UiElement } from '#core/elements/element';
import { html, type Markup } from '#core/markup';
import type { SettingsPanel, SettingsTab } from './settingsTab';
import { animateSettingsWave } from './settingsWave';
import { tabs, type TabEntry } from './tabs';

/** The tabs with their pages. They are fetched apart from the workspace, which can do without them. */
export class SettingsPages {
  readonly tabs = new Map<string, SettingsTab>();
  #activeTab = '';

  constructor(panel: SettingsPanel) {
    UiElement.getId('settingsTabs').html(navigationMarkup());
    const pages = document.querySelector('#settingsPage > .settings')!;
    for (const entry of tabs) {
      pages.append(createBlock(entry));
      this.tabs.set(entry.id, new entry.tab(panel));
    }
    for (const tab of this.tabs.values()) tab.onInit?.();
  }

  /** False when there is no such tab. Its content comes in softly where it takes the place of another that was in sight. */
  select(id: string, wasInSight = true): boolean {
    const entry = tabs.find((tab) => tab.id === id);
    if (!entry) return false;
    const isSwitch = this.#activeTab !== '' && this.#activeTab !== id;
    this.#activeTab = id;
    for (const option of document.querySelectorAll<HTMLElement>('.settingsOption')) {
      const isActive = option.dataset.settingsTab === id;
      option.classList.toggle('settingsNavBarActive', isActive);
      option.ariaCurrent = isActive ? 'page' : null;
      // In a narrow window they stand in one line that scrolls.
      if (isActive) option.scrollIntoView({ block: 'nearest', inline: 'center' });
    }
    for (const block of document.querySelectorAll<HTMLElement>('.settingsBlock')) block.hidden = block.dataset.settingsTab !== id;
    UiElement.getId('settingsTitle').text(entry.title ?? entry.label);
    UiElement.getId('settingsIntro').text(entry.intro ?? '');
    if (isSwitch) UiElement.getId('settingsPage').scrollTop(0);
    this.tabs.get(id)?.onShow?.();
    if (isSwitch && wasInSight) animateSettingsWave(document.querySelectorAll('.settingsBlock:not([hidden]) .setting > *'));
    return true;
  }
}

function navigationMarkup(): Markup {
  const groups = [...new Set(tabs.map(({ group }) => group))];
  return html`${groups.map(
    (group) => html`<div class="settingsNavGroup" role="group" aria-labelledby="settingsNav${group}">
      <h2 id="settingsNav${group}" class="caption">${group}</h2>
      ${tabs
        .filter((tab) => tab.group === group)
        .map(({ id, label }) => html`<button class="settingsOption" type="button" data-settings-tab="${id}">${label}</button>`)}
    </div>`,
  )}`;
}

/** The page of a tab, unseen at first. */
function createBlock({ id, label, docs, page }: TabEntry): HTMLElement {
  const block = document.createElement('section');
  block.className = 'settingsBlock';
  block.dataset.settingsTab = id;
  if (docs) block.dataset.docs = docs;
  block.ariaLabel = label;
  block.hidden = true;
  block.innerHTML = page;
  return block;
}
