import type { LoanWorkspaceOption } from '#containers/insights/loans/loanSections';
import { EventBus } from '#core/eventBus';
import { press } from './clearWorkspace';

/** The panel behind a tab of the planning area, which the user may have switched off. */
export async function showPanel(tab: string): Promise<void> {
  await EventBus.emitAsync('Interface:Changed');
  if (!document.getElementById(tab)?.classList.contains('activeButtons')) press(tab);
}

export async function showBudgets(): Promise<void> {
  await showPanel('showBudgetsContainer');
  await EventBus.emitAsync('Shortcut:ExpandBudget', { animate: false });
}

export async function showNewBudget(): Promise<void> {
  await showBudgets();
  EventBus.emit('Budget:NewBudgetRequested');
}

export async function showLoans(action: LoanWorkspaceOption): Promise<void> {
  await showPanel('showLoansContainer');
  await EventBus.emitAsync('Shortcut:ExpandLoans', { animate: false });
  EventBus.emit('Loans:ToolbarAction', { action, portfolioView: 'active' });
}

/** With the rates of the first loan. */
export async function showLoanList(): Promise<void> {
  await showLoans('portfolio');
  const rates = document.querySelector<HTMLElement>('.loanClusterRow--loan .viewLoanRateStructure');
  if (rates?.ariaExpanded === 'false') rates.click();
}
