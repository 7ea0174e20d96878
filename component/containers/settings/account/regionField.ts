import '#containers/shared-ui/select/customSelect';
import { CurrencyTable } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { regionOptions } from '#core/regionOptions';
import { FinancialState } from '#core/state/financialState';
import { signOfRegion } from '#domain/currencies';
import type { SettingsPanel } from '../settingsTab';

/** The home region, which the currency of all amounts follows from. */
export class RegionField {
  constructor(private readonly panel: SettingsPanel) {}

  onInit(): void {
    const field = UiElement.getId('selectRegionInput');
    field.addOptions(regionOptions());
    field.addEventListener('change', () => this.panel.draft.edit(({ settings }) => (settings.region = String(field.value() ?? ''))));
  }

  render(): void {
    UiElement.getId('selectRegionInput').value(this.panel.draft.settings.region);
  }

  /** Another currency changes the sign of every amount, never its number. */
  async confirm(): Promise<boolean> {
    const { settings, savedSettings } = this.panel.draft;
    const [before, after] = [savedSettings.region, settings.region].map((region) => CurrencyTable[region]);
    if (!before || !after || before.CODE === after.CODE) return true;
    const hasBrokerage = FinancialState.INVESTMENT.PORTFOLIO.length > 0;
    const rest = hasBrokerage
      ? 'Only linked brokerages are converted, which changes what you have free to spend.'
      : 'Nothing is converted.';
    return this.panel.ask({
      Eyebrow: 'Home Region',
      Title: `Show all amounts in ${after.CODE}?`,
      Text: `The amounts in your ledger keep their numbers: ${signOfRegion(savedSettings.region)}100.00 in ${before.CODE} becomes ${signOfRegion(settings.region)}100.00 in ${after.CODE}. ${rest}`,
      Yes: `Change to ${after.CODE}`,
      No: `Keep ${before.CODE}`,
    });
  }
}
