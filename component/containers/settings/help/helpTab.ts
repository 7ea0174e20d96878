import { normaliseScope } from '#containers/product-tour/tourCatalogue';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { contactSupport } from '#core/hostBridge';
import { Maker } from '#core/maker';
import { html } from '#core/markup';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { helpTourGroup } from './helpTemplates';
import { getHelpTourGroups } from './tourGroups';

declare module '#core/eventBus' {
  interface Topics {
    'ProductTour:Start': { scope?: string; source?: string } | undefined;
  }
}

/** The way to the people behind Lumeto, and to its guided tours. */
export class HelpTab implements SettingsTab {
  constructor(private readonly panel: SettingsPanel) {}

  onInit(): void {
    UiElement.getId('helpSupportAddress').text(Maker.supportEmail);
    UiEvents.onClick('#helpContactButton', () => contactSupport());
    // The tour leads through the settings too, and would take along what hasn't been saved.
    UiEvents.onClick('.helpTourButton', async (_event, { dataset }) => {
      if (await this.panel.leave()) EventBus.emit('ProductTour:Start', { scope: normaliseScope(dataset.tourScope), source: 'help' });
    });
    const tours = UiElement.getId('helpTourOptions').html(html`${getHelpTourGroups().map(helpTourGroup)}`);
    // Tours are offered once there is something that leads them.
    void customElements.whenDefined('product-tour-container').then(() => (tours.el!.hidden = false));
  }
}
