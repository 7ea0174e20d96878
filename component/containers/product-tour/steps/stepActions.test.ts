import { beforeEach, expect, test } from 'vitest';
import { EventBus, type Topic } from '#core/eventBus';
import { StepActions } from './stepActions';

const topics: Topic[] = ['Budget:CollapseRequested', 'Loans:CollapseRequested', 'Shortcut:ExpandLoans', 'ToolBar:ApplyLoanFilter'];
const buttons = ['restFilterOptions', 'closeSettingsSideBar', 'closeManualEntries', 'closeDocsContainer', 'productTourBack'];

let heard: string[];
for (const topic of topics) EventBus.subscribe(topic, () => heard.push(topic));
beforeEach(() => {
  heard = [];
  document.body.innerHTML = buttons.map((id) => `<button id="${id}">${id}</button>`).join('');
  document.body.onclick = ({ target }) => void heard.push((target as HTMLElement).id);
});

test.each([
  ['the settings stay for another tab', 'settingsFinance', 'closeSettingsSideBar', false],
  ['the settings go for anything else', 'docs', 'closeSettingsSideBar', true],
  ['the form stays for another entry', 'manualIncome', 'closeManualEntries', false],
  ['the loans stay expanded for their forms', 'loanInputs', 'Loans:CollapseRequested', false],
  ['the loans collapse for the budgets', 'budgetExpanded', 'Loans:CollapseRequested', true],
] as const)('%s', async (_rule, action, closing, isClosed) => {
  await new StepActions().runStepAction(action);
  expect(heard.includes(closing)).toBe(isClosed);
});

test('the ledger is whole again after the steps that filter it, and the focus stays with the tour', async () => {
  const actions = new StepActions();
  document.getElementById('productTourBack')!.focus();
  await actions.runStepAction('loanRepayments');
  expect(heard).not.toContain('restFilterOptions');
  await actions.runStepAction('ledgerData');
  await actions.runStepAction('ledgerData');
  expect(heard.filter((each) => each === 'restFilterOptions')).toHaveLength(1);
  expect(document.activeElement!.id).toBe('productTourBack');
});
