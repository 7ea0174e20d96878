import '#containers/shared-ui/select/customSelect';
import { CurrencyTable } from '#core/constants';
import { UiElement } from '#core/elements/element';
import type { SettingsDraft } from '../settingsDraft';

/** The home region, which the currency of all amounts follows from. */
export class RegionField {
  constructor(private readonly draft: SettingsDraft) {}

  onInit(): void {
    const field = UiElement.getId('selectRegionInput');
    field.addOptions(Object.keys(CurrencyTable).map((text) => ({ text })));
    field.addEventListener('change', () => this.draft.edit(({ settings }) => (settings.region = String(field.value() ?? ''))));
  }

  render(): void {
    UiElement.getId('selectRegionInput').value(this.draft.settings.region);
  }
}
