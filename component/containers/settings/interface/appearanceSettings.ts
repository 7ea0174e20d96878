import { lostReply, type OrLost } from '#core/service/lostAnswer';
import { chooseAppearance, currentAppearance } from '#core/appearance/appearance';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { UserConfig } from '#domain/config';
import type { ApiReply } from '#domain/reply';

type Preference = NonNullable<UserConfig['deskAppearance']>;

const options: Record<Preference, string> = { light: 'appearanceLight', dark: 'appearanceDark', system: 'appearanceSystem' };
const notUpdated = 'Your appearance could not be updated. Please try again.';
const radios = () => Object.values(options).map((id) => document.getElementById(id) as HTMLInputElement | null);

/** Light, dark or as the system is; takes effect at once, but only when the server has it. */
export class AppearanceSettings {
  private saving = false;
  /** Sent, but never answered. */
  private isUnanswered = false;

  constructor(private readonly service: LumetoService) {}

  onInit(): void {
    EventBus.subscribe('Appearance:Changed', () => this.render());
    EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => resources.includes('config') && this.followSettings());
    for (const [preference, id] of Object.entries(options))
      UiElement.onEvent(id, 'change', 'Settings:appearance', () => this.select(preference as Preference));
  }

  render(): void {
    const { preference } = currentAppearance();
    for (const radio of radios()) if (radio) radio.checked = radio.id === options[preference];
  }

  /** The settings have been read anew, and say what became of a choice without an answer. */
  private async followSettings(): Promise<void> {
    const { deskAppearance } = UserState.CONFIG;
    if (!this.isUnanswered || this.saving) return;
    this.isUnanswered = false;
    UiElement.getId('appearanceStatus').text('');
    if (deskAppearance && deskAppearance !== currentAppearance().preference) await chooseAppearance(deskAppearance);
  }

  private async select(preference: Preference): Promise<void> {
    const fieldset = document.getElementById('appearanceOptions') as HTMLFieldSetElement | null;
    if (this.saving || !fieldset) return;
    this.saving = true;
    const hadFocus = fieldset.contains(document.activeElement);
    fieldset.disabled = true;
    const status = UiElement.getId('appearanceStatus').text('');
    const request = this.service.insert({ feature_flag: { deskAppearance: preference } }, 'config');
    const reply: OrLost<ApiReply> = await request.catch(() => lostReply);
    this.isUnanswered = reply.isLost === true;
    if (reply.isLost) status.text(reply.message!);
    else if (reply.success !== true) status.text(notUpdated);
    else {
      UserState.CONFIG = { ...UserState.CONFIG, deskAppearance: preference };
      await chooseAppearance(preference).catch(() => status.text(notUpdated));
    }
    this.saving = false;
    fieldset.disabled = false;
    this.render();
    if (hadFocus && document.activeElement === document.body) document.getElementById(options[currentAppearance().preference])?.focus();
  }
}
