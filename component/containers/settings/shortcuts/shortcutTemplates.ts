import { Platform } from '#core/constants';
import { html, type Markup } from '#core/markup';
import type { ShortcutGuideGroup } from '#containers/shared-ui/shortcuts/shortcutGuide';

const isMac = Platform.CONTROL_KEY === '⌘';
const modifier = isMac ? 'Command' : 'Ctrl';
const systems: Record<string, string> = { macOS: 'macOS', windows: 'Windows', linux: 'Linux' };

/** What stands on the key, and what it is called; other keys say both themselves. */
const keyNames: Record<string, [cap: string, name: string]> = {
  mod: [Platform.CONTROL_KEY, modifier],
  Alt: isMac ? ['⌥', 'Option'] : ['Alt', 'Alt'],
  Shift: isMac ? ['⇧', 'Shift'] : ['Shift', 'Shift'],
  ArrowDown: ['↓', 'Down arrow'],
  Escape: ['Esc', 'Escape'],
};

export function shortcutKeys(keys: readonly string[]): Markup {
  const spoken = keys.map((key) => keyNames[key]?.[1] ?? key).join(' + ');
  return html`<span class="shortcutKeyRow" role="group" aria-label="${spoken.replaceAll(' + then + ', ' then ')}">${keys.map((key) => {
    const [cap, name] = keyNames[key] ?? [key, key];
    return key === 'then' ? html`<span class="muted">then</span>` : html`<kbd class="shortcutKeyCap" title="${name}">${cap}</kbd>`;
  })}</span>`;
}

function shortcutGroup({ id, title, description, shortcuts }: ShortcutGuideGroup): Markup {
  return html`<section class="shortcutsPanel settingsSection" aria-labelledby="shortcutGroup-${id}">
    <header>
      <h2 id="shortcutGroup-${id}">${title}</h2>
      <p class="caption">${description}</p>
    </header>
    <ul>${shortcuts.map(
      (shortcut) => html`<li class="shortcutRow">
        <div>
          <p>${shortcut.title}</p>
          <p class="caption">${shortcut.description}</p>
        </div>
        ${shortcutKeys(shortcut.keys)}
      </li>`,
    )}</ul>
  </section>`;
}

export function shortcuts(groups: readonly ShortcutGuideGroup[]): Markup {
  return html`<div class="shortcutsGuide">
      <div>
        <h2>Keyboard · ${systems[Platform.OS] ?? 'Desktop'} <span class="shortcutKeyCap">${isMac ? '⌘ Command' : 'Ctrl'}</span></h2>
        <p class="caption">Keyboard shortcuts for navigation, transactions and planning.</p>
      </div>
      <div>
        <h2>Start with ${modifier} ${shortcutKeys(['mod'])}</h2>
        <p class="caption">Hold ${modifier} with the keys shown. For a sequence, keep it held until you have entered every key, then release it.</p>
      </div>
      <div>
        <h2>The active view matters</h2>
        <p class="caption">Some shortcuts need their feature to be enabled or a field to be unfocused. Saving a row edit takes priority over opening Sinking Funds.</p>
      </div>
    </div>
    <div class="setting shortcutsWorkspaceGrid">${groups.filter((group) => group.shortcuts.length > 0).map(shortcutGroup)}</div>`;
}
