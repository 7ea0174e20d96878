import '#containers/shared-ui/select/customSelect';
import { EventBus } from '#core/eventBus';

/** What a step goes on with, by the name of its area. */
export type Kept = 'bulk' | 'docs' | 'manual' | 'settings' | 'budget' | 'loans';

export function press(id: string): void {
  document.getElementById(id)?.click();
}

function pressIfShown(id: string): void {
  if (document.getElementById(id)?.checkVisibility()) press(id);
}

/** Whatever lies over the workspace goes, but for what is kept. */
export function closePanels(kept?: Kept): void {
  if (kept !== 'bulk') EventBus.emit('Bulk:Close');
  EventBus.emit('Budget:CloseNewBudgetDropdown');
  pressIfShown('closeDpa');
  if (kept !== 'manual') pressIfShown('closeManualEntries');
  if (kept !== 'settings') pressIfShown('closeSettingsSideBar');
  pressIfShown('closeRecentChanges');
  if (kept !== 'docs') pressIfShown('closeDocsContainer');
  EventBus.emit('MonthlyReport:ProductTourClose');
  for (const select of document.querySelectorAll('custom-select')) select.closeDropdown();
  for (const toggle of ['toolbarFilterToggle', 'toolbarSearchToggle', 'toolbarPresetToggle'])
    if (document.getElementById(toggle)?.ariaExpanded === 'true') press(toggle);
}

/** The ledger, the graphs and the small planning panels can be seen, unless an expanded one is kept. */
export async function uncoverWorkspace(kept?: Kept): Promise<void> {
  const atOnce = { animate: false };
  await Promise.all([
    kept !== 'budget' && EventBus.emitAsync('Budget:CollapseRequested', atOnce),
    kept !== 'loans' && EventBus.emitAsync('Loans:CollapseRequested', atOnce),
    EventBus.emitAsync('BankSync:OpenCashflow'),
  ]);
}
