import { Platform } from '#core/constants';
import type { TourStep } from './tourStep';

export const auditSteps: readonly TourStep[] = [
  {
    action: 'recentChanges',
    selector: '#recentChangesContainer .recentChangesDialog',
    fallback: '#openRecentChanges',
    title: 'Financial Audit',
    description: 'Every change to your money is kept in this list. If a figure surprises you, this is the place to look.',
  },
];

export const reportSteps: readonly TourStep[] = [
  {
    action: 'monthlyReport',
    selector: '#monthlyReportContainer .monthlyReportDialog',
    fallback: '#monthlyReportContainer',
    title: 'Monthly Report',
    description: 'This looks back on a finished month and scores it out of 100. The month menu opens earlier reports.',
  },
];

export const guideSteps: readonly TourStep[] = [
  {
    action: 'docs',
    selector: '#docsSideContainer',
    fallback: '#openDocs',
    title: 'Documentation',
    description: [
      'Guides to every area of Lumeto, also without a connection.',
      `${Platform.CONTROL_KEY} + D: hold and hover over an area for brief help`,
      `${Platform.CONTROL_KEY} + D + click: open its guide in this panel`,
    ].join('\n'),
  },
];

export const bugReportSteps: readonly TourStep[] = [
  {
    action: 'bugReport',
    selector: '.settingsBlock[data-settings-tab="bug-report"]',
    fallback: '#settingsContainer .settings',
    title: 'Bug Report',
    description: 'Tell us what went wrong and what you did just before. Technical details are added, but no exact amounts.',
  },
];

export const logoutSteps: readonly TourStep[] = [
  {
    action: 'logoutInfo',
    selector: '#logout',
    title: 'Log Out',
    description: 'Logging out clears your session and sign-in details from this device. Your records are there again when you sign in.',
  },
];

export const contextHelp = `If you get stuck, press ${Platform.CONTROL_KEY} + D, then hover over supported elements for contextual documentation.`;

export const finishSteps: readonly TourStep[] = [
  {
    action: 'finish',
    placement: 'centre',
    title: 'End of Product Tour',
    description: `Your own workspace is ready, so jump in. ${contextHelp}`,
  },
];
