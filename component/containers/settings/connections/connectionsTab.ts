import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { BankSection } from './banks/bankSection';

/** The banks and brokerages that are linked. Everything here acts at once. */
export class ConnectionsTab implements SettingsTab {
  private readonly banks: BankSection;

  constructor({ service }: SettingsPanel) {
    this.banks = new BankSection(service);
  }

  onInit(): void {
    this.banks.onInit();
  }

  render(): void {
    this.banks.render();
  }

  onShow(): void {
    void this.banks.refreshBankSyncAccounts();
  }
}
