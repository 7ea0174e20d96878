import type { ReleaseEntry } from '#domain/releaseNotes';
import { settings } from '#settings';
import { a, code, h3, p, ul } from './noteNodes';

/**
 * The release notes. Every released version gets its entry here, above the ones before it:
 * the application shows it once after an update.
 */
export const releases: readonly ReleaseEntry[] = [
  {
    version: '1.2.3',
    title: 'Your money in one quiet place',
    releasedAt: '2026-12-30',
    details: [
      p('Lumeto keeps a household’s payments, balances and holdings together on your own computer, exact to the penny.'),
      h3('The ledger'),
      ul(
        'Spending, income, card repayments, loan payments and savings in one list, with the sum of every day and month.',
        'Search by name, description, amount or date, and filter by category, card, month and year.',
        'Delete a payment, and every figure follows at once.',
      ),
      h3('What it doesn’t do yet'),
      ul('Payments can’t be entered or edited yet.'),
      p('Something missing or wrong? ', a(`mailto:${settings.supportEmail}`, 'Write to us'), '. ', code('{CONTROL_KEY} + F')),
    ],
  },
];
