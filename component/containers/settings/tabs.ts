import './forms.css';
import './account/account.css';
import './categories/categories.css';
import './connections/connections.css';
import './connections/mappings/mappings.css';
import './help/help.css';
import './interface/interface.css';
import './review/review.css';
import './shortcuts/shortcuts.css';
import accountPage from './account/account.html?raw';
import { AccountTab } from './account/accountTab';
import bugReportPage from './bug-report/bugReport.html?raw';
import { BugReportTab } from './bug-report/bugReportTab';
import categoriesPage from './categories/categories.html?raw';
import { CategoriesTab } from './categories/categoriesTab';
import connectionsPage from './connections/connections.html?raw';
import { ConnectionsTab } from './connections/connectionsTab';
import financePage from './finance/finance.html?raw';
import { FinanceTab } from './finance/financeTab';
import helpPage from './help/help.html?raw';
import { HelpTab } from './help/helpTab';
import interfacePage from './interface/interface.html?raw';
import { InterfaceTab } from './interface/interfaceTab';
import reviewPage from './review/review.html?raw';
import { ReviewTab } from './review/reviewTab';
import type { SettingsPanel, SettingsTab } from './settingsTab';
import shortcutsPage from './shortcuts/shortcuts.html?raw';
import { ShortcutsTab } from './shortcuts/shortcutsTab';

export interface TabEntry {
  id: string;
  label: string;
  group: 'Preferences' | 'Reference';
  /** Of the page, where it isn't the label. */
  title?: string;
  intro?: string;
  /** The guide that explains it. */
  docs?: string;
  /** Its content, trusted markup from a file of its own. */
  page: string;
  tab: new (panel: SettingsPanel) => SettingsTab;
}

/** All tabs, in their order. A new one is a folder with a page, a class and perhaps a style, and a line here. */
export const tabs: readonly TabEntry[] = [
  { id: 'account', label: 'Account', group: 'Preferences', docs: 'settingsAccount', page: accountPage, tab: AccountTab },
  { id: 'finance', label: 'Finance', group: 'Preferences', docs: 'settingsFinance', page: financePage, tab: FinanceTab },
  {
    id: 'connected-accounts',
    label: 'Connections',
    group: 'Preferences',
    docs: 'settingsServices',
    page: connectionsPage,
    tab: ConnectionsTab,
  },
  { id: 'categories', label: 'Categories', group: 'Preferences', docs: 'settingsCategories', page: categoriesPage, tab: CategoriesTab },
  { id: 'interface', label: 'Interface', group: 'Preferences', docs: 'settingsInterface', page: interfacePage, tab: InterfaceTab },
  { id: 'shortcuts', label: 'Shortcuts', group: 'Reference', docs: 'settingsShortcuts', page: shortcutsPage, tab: ShortcutsTab },
  {
    id: 'help',
    label: 'Help',
    group: 'Reference',
    title: 'Help Centre',
    intro: 'Contact support or restart a guided tour.',
    docs: 'helpCentre',
    page: helpPage,
    tab: HelpTab,
  },
  {
    id: 'bug-report',
    label: 'Bug Report',
    group: 'Reference',
    title: 'Report A Bug',
    docs: 'bugReport',
    page: bugReportPage,
    tab: BugReportTab,
  },
  {
    id: 'review',
    label: 'Review Lumeto',
    group: 'Reference',
    intro: 'Tell us about your experience with Lumeto. You can edit your review at any time.',
    docs: 'settingsReview',
    page: reviewPage,
    tab: ReviewTab,
  },
];
