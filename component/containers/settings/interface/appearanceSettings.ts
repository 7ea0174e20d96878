import { chooseAppearance, currentAppearance } from '#core/appearance/appearance';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { UserConfig } from '#domain/config';

type Preference = NonNullable<UserConfig['deskAppearance']>;

const options: Record<Preference, string> = { light: 'appearanceLight', dark: 'appearanceDark', system: 'appearanceSystem' };
const radios = () => Object.values(options).map((id) => document.getElementById(id) as HTMLInputElement | null);

/** Light, dark or as the system is; takes effect at once, but only when the server has it. */
export class AppearanceSettings {
  private saving = false;

  constructor(private readonly service: LumetoService) {}

  onInit(): void {
    EventBus.subscribe('Appearance:Changed', () => this.render());
    for (const [preference, id] of Object.entries(options))
      UiElement.onEvent(id, 'change', 'Settings:appearance', () => this.select(preference as Preference));
  }

  render(): void {
    const { preference } = currentAppearance();
    for (const radio of radios()) if (radio) radio.checked = radio.id === options[preference];
  }

  private async select(preference: Preference): Promise<void> {
    const fieldset = document.getElementById('appearanceOptions') as HTMLFieldSetElement | null;
    if (this.saving || !fieldset) return;
    this.saving = true;
    const hadFocus = fieldset.contains(document.activeElement);
    fieldset.disabled = true;
    const status = UiElement.getId('appearanceStatus').text('');
    try {
      const reply = await this.service.insert({ feature_flag: { deskAppearance: preference } }, 'config');
      if (reply.success !== true) throw new Error(reply.message);
      UserState.CONFIG = { ...UserState.CONFIG, deskAppearance: preference };
      await chooseAppearance(preference);
    } catch {
      status.text('Your appearance could not be updated. Please try again.');
    }
    this.saving = false;
    fieldset.disabled = false;
    this.render();
    if (hadFocus && document.activeElement === document.body) document.getElementById(options[currentAppearance().preference])?.focus();
  }
}
