import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { BankSection } from './banks/bankSection';
import { BrokerageSection } from './brokerages/brokerageSection';

/** The banks and brokerages that are linked. Everything here acts at once. */
export class ConnectionsTab implements SettingsTab {
  private readonly banks: BankSection;
  private readonly brokerages = new BrokerageSection();

  constructor({ service }: SettingsPanel) {
    this.banks = new BankSection(service);
  }

  onInit(): void {
    this.banks.onInit();
    this.brokerages.onInit();
  }

  render(): void {
    this.banks.render();
    this.brokerages.render();
  }

  onShow(): void {
    void this.banks.refreshBankSyncAccounts();
    void this.brokerages.refresh();
  }

  onClose(): boolean {
    return this.brokerages.close();
  }
}
