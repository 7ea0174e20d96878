import type { ReleaseEntry } from '#domain/releaseNotes';
import { h3, p, ul } from './noteNodes';

/**
 * The release notes. Every released version gets its entry here, above the ones before it:
 * the application shows it once after an update.
 */
export const releases: readonly ReleaseEntry[] = [
  {
    version: '1.2.3',
    title: 'All your money in one place',
    releasedAt: '2026-12-30',
    details: [
      p('Lumeto shows a household where its money is, exact to the penny. It runs on your own computer and keeps everything there.'),
      h3('The ledger'),
      ul(
        'Spending, income, card repayments, loan payments and savings stand in one list, with the sums of every day and month.',
        'Type payments in, import them from your bank’s CSV file, or change many at once.',
        'Search by name, description, amount or date, and filter by category, card, region, month and year.',
        'Subscriptions show what comes back every month, and warn you when a cancelled one is charged again.',
      ),
      h3('Looking ahead'),
      ul(
        'Budgets tell in time when they run short.',
        'Sinking funds save for your plans, and every loan is followed until it is paid off.',
      ),
      h3('Looking back'),
      ul(
        'Net worth, main account, investments and Rava Devi, your reserve, are always in sight.',
        'Four graphs and a monthly report show how your money moves.',
      ),
      h3('Your accounts'),
      ul(
        'Link your own banks and brokerages with keys of your own. Without keys there are practice ones, whose payments are made up.',
        'Linked accounts are only read. Lumeto never moves money.',
        'What a bank reports enters your ledger by itself, or waits for your review.',
      ),
      h3('On your desktop'),
      ul(
        'Light or dark, the window follows your system.',
        'A device that you trust signs you in by itself, until you sign out.',
        'Guides and tours explain every part. Press {CONTROL_KEY} + D and point at what you want to know.',
      ),
    ],
  },
];
