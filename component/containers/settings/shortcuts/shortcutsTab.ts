import { buildShortcutGuide } from '#containers/shared-ui/shortcuts/shortcutGuide';
import { UiElement } from '#core/elements/element';
import type { SettingsTab } from '../settingsTab';
import { shortcuts } from './shortcutTemplates';

/** The keys that the workspace listens to, from the table that it uses itself. */
export class ShortcutsTab implements SettingsTab {
  /** What isn't part of the workspace yet may be the next time. */
  onShow(): void {
    UiElement.getId('settingsShortcuts').html(shortcuts(buildShortcutGuide()));
  }
}
