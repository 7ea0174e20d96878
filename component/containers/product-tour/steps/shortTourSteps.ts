import { guideSteps } from './applicationSteps';
import type { TourStep } from './tourStep';

export const reserveTourSteps: readonly TourStep[] = [
  {
    action: 'restEasyGraph',
    selector: '#restEasyGraphPanel',
    fallback: '#showRestEasyBtn',
    title: 'Rava Devi Graph',
    description: 'The line shows your reserve over the selected years. Choosing another year in the tool bar redraws it.',
  },
  {
    action: 'manualRestEasy',
    selector: '#addToLedgerInputs[data-manual-entry-mode="restEasy"]',
    fallback: '#addToLedgerInputs',
    title: 'Rava Devi Manual Entry',
    description: 'Here you add to your emergency fund, take from it or note interest. Interest is always a deposit.',
  },
  {
    action: 'restEasyLedgerData',
    selector: '.restEasyTransactionRow',
    fallback: '#transactionTable',
    title: 'Rava Devi In Transactions',
    description: 'Reserve movements carry the label RE; here they are shown alone. Filters does the same under Rava Devi.',
  },
];

export const guideTourSteps: readonly TourStep[] = [
  ...guideSteps,
  {
    action: 'docsSearch',
    selector: '#docsSearchShell',
    fallback: '#docsSideContainer',
    title: 'Search First',
    description: 'A word or two is enough to find a guide. Small typing mistakes don’t matter.',
  },
  {
    action: 'docsBrowse',
    selector: '#docsGuideNavigation',
    fallback: '#docsSideContainer',
    title: 'Browse By Area',
    description: 'All guides are sorted by area. Opening an area shows the guides within it.',
  },
  {
    action: 'docsOnPage',
    selector: '#docsSideNavigation',
    fallback: '#docsSideContainer',
    title: 'On This Page',
    description: 'These are the headings of the open guide. Clicking one takes you straight to it.',
  },
  {
    action: 'docsArticle',
    selector: '#mainDocsHeader',
    fallback: '#docsSideContent',
    title: 'Read The Guide',
    description: 'This title names the guide that is open. The text below it begins with what the area is for.',
  },
  {
    action: 'docsTourButton',
    selector: '#docsProductTourButton:not([hidden])',
    fallback: '#docsProductTourButton',
    title: 'Start A Focused Tour',
    description: 'Where a guide has a tour, this button starts it. It shows you just that area, on example data.',
  },
];
