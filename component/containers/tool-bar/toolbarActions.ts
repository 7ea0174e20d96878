import '#containers/bulk/bulkTopics';
import type { CustomSelectEventDetail } from '#containers/shared-ui/select/customSelect';
import { isInSight } from '#containers/shared-ui/shortcuts/inSight';
import { EventBus } from '#core/eventBus';
import { isOffline } from '#core/hostBridge';
import { isUnderTour } from '#core/service/tourGate';

declare module '#core/eventBus' {
  interface Topics {
    'InputLedger:OpenManual': { mode: string };
    'Settings:OpenTab': { tab: string };
  }
}

const bulkTopics: Record<string, 'Bulk:OpenEdit' | 'Bulk:OpenImport'> = { bulkEdit: 'Bulk:OpenEdit', bulkImport: 'Bulk:OpenImport' };

const menuButtons: Record<string, string> = {
  documentation: 'openDocs',
  logout: 'logout',
  monthlyReport: 'openMonthlyReport',
  recentChanges: 'openRecentChanges',
  settings: 'settings',
};

const settingsTabs: Record<string, string> = { bugReport: 'bug-report', help: 'help' };

/** Shows everything that leads to a panel as soon as that panel is part of the workspace. */
export function showWithPanels(toolBar: HTMLElement): void {
  for (const element of toolBar.querySelectorAll<HTMLElement>('[data-panel]')) {
    void customElements.whenDefined(element.dataset.panel!).then(() => showAction(element));
  }
}

function showAction(element: HTMLElement): void {
  element.hidden = false;
  const select = element.closest('custom-select');
  if (!select) return;
  delete element.dataset.remove;
  select.parseOptions();
  select.closest<HTMLElement>('.toolbarControl')!.hidden = false;
}

export function selectLedger({ detail }: CustomEvent<CustomSelectEventDetail>): void {
  const value = String(detail.value).trim();
  if (value === '' || value === 'default') return;
  const bulkTopic = bulkTopics[value];
  if (bulkTopic) EventBus.emit(bulkTopic);
  else EventBus.emit('InputLedger:OpenManual', { mode: value });
}

/** A tour and "No Connection" take every key and click of the page, but the desktop's own come past them. */
const isOutOfReach = () => isUnderTour() || isOffline();

/** The application menu reaches the workspace through the tool bar's buttons. */
export function handleAppMenuToolbarAction(action: string): void {
  const isForSettings = action === 'settings' || action in settingsTabs;
  if (isOutOfReach() || (isForSettings && !isInSight('settings'))) return;
  if (settingsTabs[action]) EventBus.emit('Settings:OpenTab', { tab: settingsTabs[action] });
  else document.getElementById(menuButtons[action] ?? '')?.click();
}

export function handleAppShortcutAction(action: string): void {
  if (action === 'restEasyEntry' && !isOutOfReach() && isInSight()) EventBus.emit('Shortcut:ToggleTransInputs', 'restEasy');
}
