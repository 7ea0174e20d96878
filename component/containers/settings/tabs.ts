import { html, type Markup } from '#core/markup';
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

interface TabEntry {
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

/** All tabs, in their order. A new one is a folder with a page and a class, and a line here. */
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
    page: reviewPage,
    tab: ReviewTab,
  },
];

export const defaultTab = 'account';

export function navigationMarkup(): Markup {
  const groups = [...new Set(tabs.map(({ group }) => group))];
  return html`${groups.map(
    (group) => html`<div class="settingsNavGroup" role="group" aria-labelledby="settingsNav${group}">
      <h2 id="settingsNav${group}" class="caption">${group}</h2>
      ${tabs
        .filter((tab) => tab.group === group)
        .map(({ id, label }) => html`<button class="settingsOption" type="button" data-settings-tab="${id}">${label}</button>`)}
    </div>`,
  )}`;
}

/** The page of a tab, unseen at first. */
export function createBlock({ id, label, docs, page }: TabEntry): HTMLElement {
  const block = document.createElement('section');
  block.className = 'settingsBlock';
  block.dataset.settingsTab = id;
  if (docs) block.dataset.docs = docs;
  block.ariaLabel = label;
  block.hidden = true;
  block.innerHTML = page;
  return block;
}
