import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { BankSection } from './banks/bankSection';
import { BrokerageSection } from './brokerages/brokerageSection';
import { MappingsDialog } from './mappings/mappingsDialog';

/** The banks and brokerages that are linked. Everything here acts at once. */
export class ConnectionsTab implements SettingsTab {
  private readonly banks: BankSection;
  private readonly brokerages: BrokerageSection;

  private readonly mappings: MappingsDialog;

  constructor(panel: SettingsPanel) {
    this.mappings = new MappingsDialog(panel);
    this.banks = new BankSection(panel, this.mappings);
    this.brokerages = new BrokerageSection(panel);
  }

  onInit(): void {
    this.banks.onInit();
    this.mappings.onInit();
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
    if (this.mappings.isSaving) return false;
    this.mappings.close();
    return this.brokerages.close();
  }
}
