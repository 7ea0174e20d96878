import type { ReleaseEntry } from '#domain/releaseNotes';
import { h3, p, ul } from './noteNodes';

/**
 * The release notes. Every released version gets its entry here, above the ones before it:
 * the application shows it once after an update.
 */
export const releases: readonly ReleaseEntry[] = [
  {
    version: '1.2.3',
    title: 'A ledger and an overview to build on',
    releasedAt: '2026-12-30',
    details: [
      p('Lumeto shows a household where its money is, exact to the penny. It runs on your own computer and keeps everything there.'),
      h3('The ledger'),
      ul(
        'Spending, income, card repayments, loan payments and savings stand in one list, with the sums of every day and month.',
        'Search by name, description, amount or date, and filter by category, card, region, month and year.',
        'Click a payment to read all about it. Delete one, and every figure follows at once.',
      ),
      h3('The overview'),
      ul(
        'Net worth, main account, investments and Rava Devi, your reserve, are always in sight.',
        'Your holdings run along the top of the window, with their prices and gains.',
      ),
      h3('Your accounts'),
      ul(
        'Five short pages set you up, from opening balances to cards, banks and brokerages.',
        'Linked accounts are only read. Lumeto never moves money.',
      ),
      h3('On your desktop'),
      ul(
        'Light or dark, the window follows your system.',
        'A device that you trust signs you in by itself, until you sign out.',
        'Cut, copy, paste and undo with the usual keys, or with a right click.',
      ),
      h3('Still to come'),
      ul(
        'Entering, editing and importing payments. What a linked bank reports waits until then.',
        'Screens for subscriptions, budgets, loans, savings goals, graphs, the monthly report and settings.',
        'Real banks and brokerages: for now, a sandbox inside Lumeto plays them.',
      ),
    ],
  },
];
