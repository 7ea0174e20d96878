import { expect, test } from 'vitest';
import type { DocsSnippet } from '#domain/documentation';
import type { Guide } from '#server/guidance/guides/guide';
import { guides } from '#server/guidance/guides/texts/guides';
import type { DocsNode } from './documentationStore';
import { findGuides, indexGuides } from './searchIndex';

/** What people ask in their first week, by the guide that answers it. */
const questions = {
  documentationIntro: ['getting started', 'first steps'],
  merchantIcons: ['wrong logo'],
  helpCentre: ['contact support'],
  restEasyReserve: ['emergency fund'],
  transactionSubscriptions: ['recurring payments', 'direct debits', 'cancel a subscription', 'standing orders'],
  settingsFinance: ['delete card', 'how do I add a credit card'],
  mainAccount: ['how much can I spend', 'my balance is wrong', 'opening balance'],
  sinkingFund: ['save for a holiday', 'save money'],
  manualEntry: ['where is my refund', 'add my salary', 'add income', 'pay credit card bill', 'pay in instalments', 'transfer between accounts', 'cash withdrawal', 'cash machine', 'ATM withdrawal', 'how do I add a payment', 'add an expense'],
  settingsAccount: ['change currency', 'change password', 'forgot password', 'delete my account', 'email notifications', 'change email', 'region'],
  settingsServices: ['link my bank', 'disconnect my bank', 'reconnect bank', 'bank not syncing'],
  bulkImport: ['import bank statement', 'bank statement', 'upload csv'],
  transactionLedger: ['how do I delete a payment', 'edit a payment', 'what does DPA mean', 'duplicate payment'],
  settingsInterface: ['dark mode', 'change theme', 'turn off a panel'],
  budgets: ['create a budget', 'how do I set a budget'],
  yourData: ['export to excel', 'backup', 'is my data safe', 'privacy', 'new laptop'],
  loanCreation: ['add a mortgage'],
  loanRepayment: ['overpay my loan'],
  settingsCategories: ['rename a category', 'how do I add a category'],
  settingsShortcuts: ['keyboard shortcuts'],
  toolBar: ['log out'],
  recentChanges: ['undo', 'undo a deletion'],
  netWorth: ['what is net worth'],
  budgetCards: ['change a budget'],
  linkedBankEmptyState: ['pending payments'],
};

function readGuides() {
  const nodes = new Map<string, DocsNode>();
  const texts = new Map<string, DocsSnippet[]>();
  const read = ({ id, title, text, topics = [] }: Guide, lineage: string[]): void => {
    nodes.set(id, { id, title, lineage } as unknown as DocsNode);
    const parts = `${title}</h2>${text}`.split('<h2>').map((part) => part.split('</h2>'));
    texts.set(
      id,
      parts.map(([heading = '', content = '']) => ({ content, metadata: { title: heading } }) as DocsSnippet),
    );
    for (const topic of topics) read(topic, [...lineage, title]);
  };
  for (const guide of guides) read(guide, []);
  return indexGuides({ nodes, content: (id) => texts.get(id) ?? [] });
}

test('whoever asks an everyday question finds its guide first', () => {
  const index = readGuides();
  const found = (asked: readonly string[]) => asked.map((question) => `${question}: ${findGuides(index, question)[0]?.id}`);
  for (const [guide, asked] of Object.entries(questions)) expect.soft(found(asked)).toEqual(asked.map((question) => `${question}: ${guide}`));
});
