import { UserState } from '#core/state/userState';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { attachSwitches, renderSwitches } from '../switches';
import { RegionField } from './regionField';

/** Who the user is, where they live, and what Lumeto may tell them. */
export class AccountTab implements SettingsTab {
  readonly #region: RegionField;

  constructor(private readonly panel: SettingsPanel) {
    this.#region = new RegionField(panel.draft);
  }

  onInit(): void {
    this.#region.onInit();
    attachSwitches('.notificationSwitch', this.panel.draft, 'notifications');
    document.getElementById('toggleDeviceNotifications')?.addEventListener('change', () => this.#syncTransactionPush());
  }

  render(): void {
    document.getElementById('mobileNotification')!.hidden = !UserState.HAS_SEEN_MOBILE_INTRO;
    this.#region.render();
    renderSwitches('.notificationSwitch', this.panel.draft, 'notifications');
    this.#syncTransactionPush();
  }

  /** It stays as it is, and is saved so, while nothing at all may be pushed. */
  #syncTransactionPush(): void {
    const field = document.getElementById('toggleDeviceNewTransactions') as HTMLInputElement;
    field.disabled = !this.panel.draft.settings.notifications.deviceNotifications;
  }
}
