import { Platform } from '#core/constants';
import type { TourStep } from './tourStep';

function onTab(tab: string, step: Pick<TourStep, 'action' | 'title' | 'description'>): TourStep {
  return { ...step, selector: `.settingsBlock[data-settings-tab="${tab}"]`, fallback: '#settingsContainer .settings' };
}

export const settingsSteps: readonly TourStep[] = [
  onTab('categories', {
    action: 'settingsCategories',
    title: 'Settings: Categories',
    description: 'Your spending categories are sorted into flexible, fixed and irregular. Dragging one moves it to another list.',
  }),
  onTab('finance', {
    action: 'settingsFinance',
    title: 'Settings: Finance',
    description: 'Your debit and credit cards are listed here. Once a card is added, you can choose it for any purchase.',
  }),
  onTab('connected-accounts', {
    action: 'settingsServices',
    title: 'Settings: Connections',
    description: 'Here you link your bank and your brokerage. Manage decides whether a bank’s payments are imported by themselves.',
  }),
  onTab('interface', {
    action: 'settingsInterface',
    title: 'Settings: Interface',
    description: 'Panels and graphs you don’t need can be switched off here. You can also choose a light or a dark look.',
  }),
  onTab('account', {
    action: 'settingsAccount',
    title: 'Settings: Account',
    description: 'Your name, email, password and home region are kept here. Delete Account also ends trusted sign-in and can’t be undone.',
  }),
  onTab('shortcuts', {
    action: 'settingsShortcuts',
    title: 'Settings: Shortcuts',
    description: `Hold ${Platform.CONTROL_KEY} and press the keys shown to work without the mouse. ${Platform.CONTROL_KEY} + T opens a new purchase.`,
  }),
  onTab('help', {
    action: 'settingsHelp',
    title: 'Settings: Help',
    description: 'This tour and short tours of single areas start here. You can also write to support.',
  }),
];
