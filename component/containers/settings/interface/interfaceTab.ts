import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { attachSwitches, renderSwitches } from '../switches';
import { AppearanceSettings } from './appearanceSettings';

/** How the workspace looks, and which areas it has. */
export class InterfaceTab implements SettingsTab {
  readonly follows = 'config';
  readonly #appearance: AppearanceSettings;

  constructor(private readonly panel: SettingsPanel) {
    this.#appearance = new AppearanceSettings(panel.service);
  }

  onInit(): void {
    this.#appearance.onInit();
    attachSwitches('.interfaceToggleCard > .switch', this.panel.draft, 'interface');
  }

  render(): void {
    this.#appearance.render();
    renderSwitches('.interfaceToggleCard > .switch', this.panel.draft, 'interface');
  }
}
