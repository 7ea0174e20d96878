import { UserState } from '#core/state/userState';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { attachSwitches, renderSwitches } from '../switches';
import { AccountDeletion } from './accountDeletion';
import { accountFieldIds } from './accountFields';
import { AccountStatus } from './accountStatus';
import { EmailVerification } from './emailVerification';
import { ProfileForm } from './profileForm';
import { RegionField } from './regionField';

/** Who the user is, where they live, and what Lumeto may tell them. */
export class AccountTab implements SettingsTab {
  readonly follows = 'config';
  readonly #region: RegionField;
  readonly #verification: EmailVerification;
  readonly #profile: ProfileForm;
  readonly #deletion: AccountDeletion;

  constructor(private readonly panel: SettingsPanel) {
    this.#region = new RegionField(panel);
    this.#verification = new EmailVerification(panel.service, () => panel.syncDirtyState());
    this.#profile = new ProfileForm(panel.service, this.#verification);
    this.#deletion = new AccountDeletion(panel.service);
  }

  get hasChanges(): boolean {
    return this.#profile.hasChanges;
  }

  get holdsSave(): boolean {
    return this.#verification.isPending;
  }

  onInit(): void {
    this.#region.onInit();
    this.#profile.onInit();
    this.#verification.onInit();
    this.#deletion.onInit();
    for (const id of Object.values(accountFieldIds))
      document.getElementById(id)!.addEventListener('input', () => this.panel.syncDirtyState());
    attachSwitches('.notificationSwitch', this.panel.draft, 'notifications');
    document.getElementById('toggleDeviceNotifications')!.addEventListener('change', () => this.#syncTransactionPush());
  }

  onOpen(): void {
    AccountStatus.clear();
    void this.#profile.load();
  }

  render(): void {
    document.getElementById('mobileNotification')!.hidden = !UserState.HAS_SEEN_MOBILE_INTRO;
    this.#region.render();
    renderSwitches('.notificationSwitch', this.panel.draft, 'notifications');
    this.#syncTransactionPush();
  }

  check(): boolean {
    return !this.hasChanges || this.#profile.check();
  }

  confirm(): Promise<boolean> {
    return this.#region.confirm();
  }

  save(): Promise<boolean> {
    return this.#profile.save();
  }

  onClose(): boolean {
    if (!this.#verification.close() || !this.#deletion.close()) return false;
    this.#profile.reset();
    return true;
  }

  /** It stays as it is, and is saved so, while nothing at all may be pushed. */
  #syncTransactionPush(): void {
    const field = document.getElementById('toggleDeviceNewTransactions') as HTMLInputElement;
    field.disabled = !this.panel.draft.settings.notifications.deviceNotifications;
  }
}
