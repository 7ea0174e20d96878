import type { Field } from '#server/core/context';

type Note = { text: string } | { tag: string; children: Note[]; href?: string };

interface Release {
  version: string;
  title: string;
  releasedAt: string;
  details: Note[];
}

const text = (words: string): Note => ({ text: words });
const p = (words: string): Note => ({ tag: 'p', children: [text(words)] });
const h3 = (words: string): Note => ({ tag: 'h3', children: [text(words)] });
const ul = (...items: string[]): Note => ({ tag: 'ul', children: items.map((item) => ({ tag: 'li', children: [text(item)] })) });

/** Newest first. Every released version needs its entry: the application shows it once after an update. */
export const releases: readonly Release[] = [
  {
    version: '1.2.3',
    title: 'Your money in one quiet place',
    releasedAt: '2026-12-30',
    details: [
      p('Lumeto keeps your ledger, your plans and your accounts together on your own computer, exact to the penny.'),
      h3('Ledger'),
      ul(
        'Spending, income, card repayments and loan payments in one list that stays quick however long it grows.',
        'Search and filter by anything, and save the view you come back to as a preset.',
      ),
      h3('Planning'),
      ul(
        'Budgets with a forecast for the month, sinking funds for what you save towards, and loans down to the last payment.',
        'Your reserve, Rava Devi, stands apart from what you can spend.',
      ),
      h3('Accounts'),
      ul('Link banks and brokerages with read-only access. You decide what enters your ledger.'),
    ],
  },
];

export const releaseNotes: Field = {
  name: 'releaseNotes',
  migrations: [],
  routes({ server }) {
    server.get('/api/content/whats-new', () => ({ success: true, document: { schemaVersion: 1, entries: releases } }));
  },
};
