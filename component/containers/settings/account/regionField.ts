import '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { regionOptions } from '#core/regionOptions';
import type { SettingsDraft } from '../settingsDraft';

/** The home region, which the currency of all amounts follows from. */
export class RegionField {
  constructor(private readonly draft: SettingsDraft) {}

  onInit(): void {
    const field = UiElement.getId('selectRegionInput');
    field.addOptions(regionOptions());
    field.addEventListener('change', () => this.draft.edit(({ settings }) => (settings.region = String(field.value() ?? ''))));
  }

  render(): void {
    UiElement.getId('selectRegionInput').value(this.draft.settings.region);
  }
}
