import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { clearResourceCaches } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { BankReconciliation, BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import '../../../../ui/styles/main.css';
import page from '../transaction.html?raw';
import '../transaction.css';
import { LedgerViews } from '../views/ledgerViews';
import { BankSyncReview } from './bankSyncReview';

const account = {
  accountId: 'a1',
  institutionId: 'MONZO',
  institutionName: 'Monzo',
  configuredCard: 'Monzo',
  connectionActive: true,
  autoSyncEnabled: true,
  nextSyncAt: '2026-12-30T18:30:00Z',
  timezone: 'UTC',
  reviewKey: 'k',
  latestSync: { status: 'success' },
  balance: { balances: [{ balanceAmount: { amount: '-1234.5', currency: 'GBP' } }] },
};

function record(id: string, merchant: string, amount: string, meta: Partial<BankTransactionMeta> = {}): BankReviewRow {
  return {
    bookingDate: '2026-12-30',
    valueDate: '2026-12-30',
    creditorName: merchant.toUpperCase(),
    transactionAmount: { amount, currency: 'GBP' },
    accountId: 'a1',
    remittanceInformationUnstructured: '',
    lumetoBankTransaction: {
      bankImportId: id,
      accountId: 'a1',
      accountLabel: 'Monzo',
      bookingStatus: 'booked',
      importState: 'needs_review',
      canImport: true,
      ledgerLink: null,
      importedAt: null,
      importSource: null,
      userSeenAt: null,
      brokerageCandidates: [],
      mapping: { eligible: true, expectedMatcherToken: `${id}:${amount}`, when: `Payments to ${merchant}` },
      classification: {
        ledger: amount.startsWith('-') ? 'Spending' : 'Income',
        merchant,
        category: amount.startsWith('-') ? 'Eating Out' : 'Salary',
        card: 'Monzo',
        region: 'United Kingdom',
        confidence: 80,
        reviewReasons: [],
      },
      ...meta,
    },
  };
}

/** What the server has. */
let records: BankReviewRow[];
let sent: [path: string, body: Record<string, unknown>][];
let answers: Record<string, unknown>;
let reads: number;
let accountCard: string;
let views: LedgerViews;
let review: BankSyncReview;

/** How the server tells of a decision. */
function decided(path: string) {
  const [, id, action] = path.split('/');
  const importState = action === 'import' ? 'imported' : 'ignored';
  const transactions = records
    .filter(({ lumetoBankTransaction }) => lumetoBankTransaction.bankImportId === id)
    .map((row) => ({ ...row, lumetoBankTransaction: { ...row.lumetoBankTransaction, importState } }));
  return { reviewUpdate: { affectedBankImportIds: [id], transactions } };
}

const rowOf = (name: string) => [...document.querySelectorAll<HTMLElement>('.bankReviewRow')].find((row) => row.textContent.includes(name));
const names = () => [...document.querySelectorAll('#bankSyncReviewList .editName')].map(({ textContent }) => textContent);
const button = (name: string, label: string) =>
  [...(rowOf(name)?.querySelectorAll('button') ?? [])].find(({ textContent }) => textContent === label)!;
const statusOf = (name: string) => rowOf(name)?.querySelector('.bankReviewRowStatus')?.textContent;
const open = async (name: string) => {
  await vi.waitFor(() => expect(rowOf(name)).toBeDefined());
  rowOf(name)!.querySelector<HTMLElement>('.bankReviewSummary')!.click();
  await vi.waitFor(() => expect(rowOf(name)!.querySelector('.bankReviewDetails')).not.toBeNull());
};
const news = () => EventBus.emitAsync('BankSync:Refresh', { rejectOnError: true });

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = `<div style="height: 800px; width: 432px">${page}</div>`;
  clearResourceCaches();
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.DEBIT = ['Monzo'];
  UserState.CARDS.CREDIT = ['Amex'];
  UserState.CATEGORIES.SPENDING = ['Eating Out', 'Groceries'];
  UserState.CATEGORIES.INCOME = ['Salary'];
  accountCard = 'Monzo';
  records = [record('r1', 'Brixton Kitchen', '-27.50'), record('r2', 'Nadia Karim', '13.75'), record('r3', 'Shell', '-35.78')];
  sent = [];
  answers = {};
  reads = 0;
  answerRequests((path, init) => {
    const [, rest = ''] = /\/api\/bank-sync\/review(.*)/.exec(path) ?? [];
    if (path.startsWith('/api/bank-sync/status')) {
      const counts = { needs_review: records.length };
      return { body: { success: true, accounts: [{ ...account, counts, configuredCard: accountCard }] } };
    }
    if (rest.startsWith('?')) {
      reads += 1;
      const query = new URLSearchParams(rest);
      const states = query.get('importState')!.split(',');
      const listed = records.filter(({ lumetoBankTransaction: { importState } }) => states.includes(importState));
      const [start, limit] = [Number(query.get('cursor') ?? 0), Number(query.get('limit'))];
      const next = start + limit < listed.length ? String(start + limit) : '';
      return { body: { success: true, transactions: listed.slice(start, start + limit), nextCursor: next } };
    }
    if (!rest) return { body: { success: true, activities: [], loans: [], repayments: [], total: 0 } };
    sent.push([rest, JSON.parse(String(init?.body ?? '{}')) as Record<string, unknown>]);
    if (answers.isLost) throw new Error('no connection');
    return { body: { success: true, rowId: 7, ...decided(rest), ...answers } };
  });
  views = new LedgerViews();
  views.attachListeners();
  views.add('cashflow', { summary: ['transactionCashflowSummary'], panels: ['transactionTable'] });
  review = new BankSyncReview(new LumetoService(), views);
  review.attachListeners();
  await review.initialise();
  await views.setView('bank');
});

afterEach(() => {
  review.destroy();
  views.destroy();
  removeHost();
});

test('a record becomes a ledger row as the user has chosen, with one request, and the next record has the focus', async () => {
  expect([names(), document.getElementById('bankSyncAccountBalance')!.textContent]).toEqual([
    ['Brixton Kitchen', 'Nadia Karim', 'Shell'],
    '-£1,234.50',
  ]);
  await open('Brixton');
  expect(document.activeElement).toBe(rowOf('Brixton')!.querySelector('.bankReviewMerchantField'));
  await userEvent.keyboard('{Control>}a{/Control}Brixton Ltd{Tab}');
  reads = 0;
  const add = button('Brixton', 'Add to ledger');
  add.click();
  add.click();
  await vi.waitFor(() => expect(names()).toEqual(['Nadia Karim', 'Shell']));
  expect(sent).toEqual([
    [
      '/r1/import',
      {
        expectedMatcherToken: 'r1:-27.50',
        ledger: 'Spending',
        rememberMapping: true,
        amount: '27.50',
        date: '30/12/2026',
        name: 'Brixton Ltd',
        category: 'Eating Out',
        card: 'Monzo',
        region: 'United Kingdom',
        sinkingFund: null,
      },
    ],
  ]);
  expect([reads, document.getElementById('bankSyncReviewTabCount')!.textContent]).toEqual([0, '2']);
  await vi.waitFor(() => expect(document.activeElement?.textContent).toContain('Nadia Karim'));
});

test('what was typed outlives news and a change of tab; a record that the bank changed is explained first and decided second', async () => {
  await open('Brixton');
  await userEvent.keyboard('{Control>}a{/Control}Supper');
  records = [record('r0', 'New', '-1.00'), record('r1', 'Brixton Kitchen', '-29.00'), ...records.slice(1)];
  await news();
  const field = rowOf('29.00')!.querySelector<HTMLInputElement>('.bankReviewMerchantField')!;
  expect([field.value, document.activeElement]).toEqual(['Supper', field]);
  document.querySelector<HTMLElement>('[data-bank_sync_filter="history"]')!.click();
  await views.setView('cashflow');
  await views.setView('bank');
  document.querySelector<HTMLElement>('[data-bank_sync_filter="needs_review"]')!.click();
  await vi.waitFor(() => expect(rowOf('29.00')!.querySelector<HTMLInputElement>('.bankReviewMerchantField')!.value).toBe('Supper'));

  button('29.00', 'Add to ledger').click();
  await vi.waitFor(() => expect(statusOf('29.00')).toContain('Bank details changed. Current source: Payments to Brixton Kitchen'));
  expect(sent).toEqual([]);
  button('29.00', 'Add to ledger').click();
  await vi.waitFor(() => expect(names()).not.toContain('Supper'));
  expect(sent).toMatchObject([['/r1/import', { expectedMatcherToken: 'r1:-29.00', amount: '29.00', name: 'Supper' }]]);
});

test('what was typed and chosen outlives a new start of the workspace, but for a category that the settings no longer have', async () => {
  const category = () => rowOf('27.50')!.querySelector<CustomSelect>('[data-bank_review_category]')!;
  await open('Brixton');
  await userEvent.keyboard('{Control>}a{/Control}Supper');
  category().setValue('Groceries');
  category().dispatchEvent(new Event('change', { bubbles: true }));
  const startReview = async () => {
    await startAnew(() => {
      review.destroy();
      review = new BankSyncReview(new LumetoService(), views);
      review.attachListeners();
      return review.initialise();
    });
    await views.setView('cashflow');
    await views.setView('bank');
  };
  const shown = () => [rowOf('27.50')!.querySelector<HTMLInputElement>('.bankReviewMerchantField')?.value, category()?.value];
  await startReview();
  await vi.waitFor(() => expect(shown()).toEqual(['Supper', 'Groceries']));
  UserState.CATEGORIES.SPENDING = ['Eating Out'];
  await startReview();
  await vi.waitFor(() => expect(shown()).toEqual(['Supper', 'Eating Out']));
});

test('what is missing is marked and nothing sent; a refusal says why and leaves everything as it was', async () => {
  await open('Shell');
  const ledger = rowOf('Shell')!.querySelector<CustomSelect>('[data-bank_review_ledger]')!;
  ledger.selectValue('Income');
  button('Shell', 'Add to ledger').click();
  expect(sent).toEqual([]);
  rowOf('Shell')!.querySelector<CustomSelect>('[data-bank_review_ledger]')!.selectValue('Spending');
  answers = { success: false, message: 'The fund holds less than that.' };
  button('Shell', 'Add to ledger').click();
  await vi.waitFor(() => expect(statusOf('Shell')).toBe('The fund holds less than that.'));
  expect([names().length, sent.length]).toEqual([3, 1]);
  answers = {};
  button('Shell', 'Ignore').click();
  await vi.waitFor(() => expect(names()).toEqual(['Brixton Kitchen', 'Nadia Karim']));
});

test('a payment turned into a card’s repayment keeps its credit card, until that leaves the settings', async () => {
  UserState.CARDS.CREDIT = ['Amex', 'Barclaycard'];
  await open('Shell');
  const select = (field: string) => rowOf('35.78')!.querySelector<CustomSelect>(`[data-bank_review_${field}]`)!;
  select('card').selectValue('Barclaycard');
  select('ledger').selectValue('CreditRepay');
  expect([names()[2], select('card').value]).toEqual(['Barclaycard', 'Barclaycard']);
  UserState.CARDS.CREDIT = ['Amex'];
  await news();
  expect([names()[2], select('card').value]).toEqual(['Credit card', '']);
});

test('kinds and cards that a payment doesn’t fit stand in their lists and can’t be chosen', async () => {
  UserState.CARDS.CREDIT = ['Amex', 'Barclaycard'];
  const select = (name: string, field: string) => rowOf(name)!.querySelector<CustomSelect>(`[data-bank_review_${field}]`)!;
  const offered = (name: string, field: string) =>
    [...select(name, field).querySelectorAll<HTMLOptionElement>('option:not([disabled])')].map(({ value }) => value);
  await open('Shell');
  expect(offered('Shell', 'ledger')).toEqual(['Spending', 'CreditRepay', 'LoanRepay']);
  select('Shell', 'ledger').selectValue('LoanRepay');

  accountCard = 'Amex';
  await news();
  expect([select('Shell', 'ledger').value, offered('Shell', 'ledger')]).toEqual(['Spending', ['Spending', 'CreditRepay']]);
  expect(offered('Shell', 'card')).toEqual(['Amex']);
  select('Shell', 'ledger').selectValue('CreditRepay');
  expect([offered('35.78', 'action'), select('35.78', 'action').value, offered('35.78', 'card')]).toEqual([
    ['cash_advance'],
    'cash_advance',
    ['Amex'],
  ]);
  await open('Nadia');
  expect(offered('Nadia', 'ledger')).toEqual(['Income', 'CreditRepay']);
});

test('a payment in another currency asks what it came to, in whatever form that is typed', async () => {
  records[0] = record('r1', 'Brixton Kitchen', '-27.50', { asksAmount: true });
  await news();
  await open('Brixton');
  button('Brixton', 'Add to ledger').click();
  expect(sent).toEqual([]);
  rowOf('Brixton')!.querySelector<HTMLInputElement>('[data-bank_review_own_amount]')!.focus();
  await userEvent.keyboard('1.023,45{Tab}');
  button('Brixton', 'Add to ledger').click();
  await vi.waitFor(() => expect(sent).toMatchObject([['/r1/import', { amount: '1023.45' }]]));
});

test('a record that somebody is led to opens in the tab that lists it', async () => {
  records[1] = record('r2', 'Nadia Karim', '13.75', { importState: 'imported' });
  const tab = () => document.querySelector<HTMLElement>('.bankSyncFilterTab.isActive')!.dataset.bank_sync_filter;
  await EventBus.emitAsync('BankSync:OpenReview', { activity: 'bank', bankImportId: 'r2' });
  expect([tab(), rowOf('Nadia')!.classList.contains('isExpanded')]).toEqual(['history', true]);
  await EventBus.emitAsync('BankSync:OpenReview', { activity: 'bank', bankImportId: 'gone' });
  expect([tab(), names()]).toEqual(['needs_review', ['Brixton Kitchen', 'Shell']]);
});

test('history from before the opening balance says that its money is counted already, and what was on its way doesn’t', async () => {
  const opening = { ledger: 'Income', name: 'baseline', category: 'baseline', date: '30/12/2026', amount: 1000 } as const;
  FinancialState.TRANSACTION.LIST = [opening];
  onTestFinished(() => void (FinancialState.TRANSACTION.LIST = []));
  records[0] = { ...record('r1', 'Brixton Kitchen', '-27.50', { importState: 'baseline' }), bookingDate: '2026-12-29' };
  records[2] = { ...record('r3', 'Shell', '-35.78'), bookingDate: '2026-12-29' };
  await news();
  document.querySelector<HTMLElement>('[data-bank_sync_filter="history"]')!.click();
  await vi.waitFor(() => expect(names()).toContain('Brixton Kitchen'));
  await open('Brixton');
  expect(rowOf('Brixton')!.textContent).toContain('This transaction is older than your opening balance');
  await open('Shell');
  expect(rowOf('Shell')!.textContent).not.toContain('opening balance');
});

const question: BankReconciliation = {
  requiresAction: true,
  needsDateConfirmation: false,
  canDismiss: false,
  reviewToken: 't1',
  candidates: [{ ledgerType: 'Spending', ledgerId: 5, canSettle: false, canLink: true, amount: 27.5, date: '2026-12-29' }],
  originalAmount: null,
  settledAmount: 27.5,
  originalPendingDate: null,
  settlementDate: '2026-12-30',
  confirmedDate: null,
  reasons: [],
};

test('the other half of a transfer is matched where it can be', async () => {
  const half = { ...question.candidates[0], bankImportId: 'r9', ledgerId: null, canSettle: true, canLink: false };
  const asks = (importState: 'needs_review' | 'ignored') => ({
    reconciliation: { ...question, reasons: ['possible_duplicate' as const], candidates: [{ ...half, importState }] },
  });
  records = [record('r1', 'Savings', '-27.50', asks('needs_review')), record('r2', 'Holiday', '-27.50', asks('ignored'))];
  await news();
  for (const [name, isMatched] of [
    ['Savings', true],
    ['Holiday', false],
  ] as const) {
    await open(name);
    const shown = rowOf(name)!.textContent!;
    expect([shown.includes('Then match it with the payment below'), shown.includes('Match payment')]).toEqual([isMatched, isMatched]);
  }
});

test('a purchase date that the bank doubts is offered, and sent as it stands in its field', async () => {
  const asked = record('r1', 'Brixton Kitchen', '-27.50', { reconciliation: { ...question, needsDateConfirmation: true } });
  records[0] = { ...asked, valueDate: '2026-12-11' };
  await news();
  await open('Brixton');
  const date = rowOf('Brixton')!.querySelector<HTMLInputElement>('[data-bank_review_confirmed_date]')!;
  expect(date.value).toBe('11/12/2026');
  date.value = '28/12/2026';
  date.dispatchEvent(new Event('change', { bubbles: true }));
  button('Brixton', 'Confirm date').click();
  await vi.waitFor(() =>
    expect(sent).toEqual([['/r1/reconcile', { action: 'date', expectedReviewToken: 't1', confirmedDate: '2026-12-28' }]]),
  );
});

test('a question is answered with the state that was seen, and its answer replaces what it touched', async () => {
  records[0] = record('r1', 'Brixton Kitchen', '-27.50', { reconciliation: question });
  await news();
  await open('Brixton');
  button('Brixton', 'Keep separate').focus();
  FinancialState.CREDIT.CARD_BALANCES = [{ name: 'Amex', amount: 12, rawAmount: 12 }];
  await news();
  expect(document.activeElement).toBe(button('Brixton', 'Keep separate'));
  const settled = record('r1', 'Brixton Kitchen', '-27.50', { importState: 'imported', ledgerLink: { id: 5, type: 'Spending' } });
  answers = { changedResources: [], reviewUpdate: { affectedBankImportIds: ['r1'], transactions: [settled] } };
  button('Brixton', 'Link entry').click();
  await vi.waitFor(() => expect(names()).toEqual(['Nadia Karim', 'Shell']));
  expect(sent).toEqual([['/r1/reconcile', { action: 'link', expectedReviewToken: 't1', ledgerType: 'Spending', ledgerId: 5 }]]);
});

test('a payment that the bank has taken back says so, and is kept with what was typed', async () => {
  records[0] = record('r1', 'Brixton Kitchen', '-27.50', { ledgerLink: { id: 5, type: 'Spending' } });
  records[2] = record('r3', 'Shell', '-35.78', { ledgerLink: { id: 6, type: 'Spending' } });
  await news();
  await open('Brixton');
  expect(rowOf('Brixton')!.textContent).toContain('The bank has taken this payment back. Keep it if you did pay');
  await userEvent.keyboard('{Control>}a{/Control}Supper');
  button('27.50', 'Keep').click();
  await vi.waitFor(() => expect(names()).toEqual(['Nadia Karim', 'Shell']));
  await open('Shell');
  button('Shell', 'Keep').click();
  await vi.waitFor(() => expect(names()).toEqual(['Nadia Karim']));
  expect(sent).toMatchObject([
    ['/r1/import', { name: 'Supper', rememberMapping: false }],
    ['/r3/keep', {}],
  ]);

  records[1].lumetoBankTransaction.classification.reviewReasons = ['shown_again'];
  await news();
  await open('Nadia');
  expect(rowOf('Nadia')!.textContent).toContain('taken this payment back, and shows it again. Add it if the money did arrive');
});

test('details that were saved leave the focus on what can be done next', async () => {
  records[0] = record('r1', 'Brixton Kitchen', '-27.50', {
    ledgerLink: { id: 5, type: 'Spending' },
    reconciliation: { ...question, canDismiss: true, candidates: [], currentLedger: { amount: 25, date: '2026-12-29' } },
  });
  await news();
  await open('Brixton');
  await userEvent.keyboard('{Control>}a{/Control}Supper');
  button('27.50', 'Save details').focus();
  records[0].lumetoBankTransaction.classification.merchant = 'Supper';
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(document.activeElement).toBe(button('27.50', 'Approve settlement')));
});

test('a form that another device has made needless leaves the focus to the next record, and says why', async () => {
  const shown: object[] = [];
  onTestFinished(EventBus.subscribe('Notification:Show', (request) => void shown.push(request)));
  await open('Brixton');
  await userEvent.keyboard('{Control>}a{/Control}Supper');
  records = records.slice(1);
  await news();
  expect(document.activeElement?.textContent).toContain('Nadia Karim');
  expect(shown).toMatchObject([{ title: 'Already Decided', message: expect.stringContaining('Supper') }]);
});

test('who has decided about the last record keeps their place: the focus is on the tab of the empty list', async () => {
  records = records.slice(0, 1);
  await news();
  await open('Brixton');
  button('Brixton', 'Add to ledger').focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(names()).toEqual([]));
  await vi.waitFor(() => expect((document.activeElement as HTMLElement).dataset.bank_sync_filter).toBe('needs_review'));
});

test('a decision whose answer is lost is nobody else’s, and the next record has the focus', async () => {
  const shown: { title?: string }[] = [];
  onTestFinished(EventBus.subscribe('Notification:Show', (request) => void shown.push(request)));
  await open('Brixton');
  answers = { isLost: true };
  const add = button('Brixton', 'Add to ledger');
  add.focus();
  // It has reached the server all the same.
  records = records.slice(1);
  add.click();
  await vi.waitFor(() => expect(names()).toEqual(['Nadia Karim', 'Shell']));
  expect(document.activeElement?.textContent).toContain('Nadia Karim');
  answers = { success: false, message: 'The bank has changed it.' };
  await open('Shell');
  button('Shell', 'Ignore').click();
  await vi.waitFor(() => expect(shown.map(({ title }) => title)).toEqual(['Change Not Confirmed', 'Transaction Not Ignored']));
});

test('what comes along with a shop from the list shows in the form, and is what is sent; other forms are left alone', async () => {
  const boots = {
    ledger: 'Spending',
    name: 'Boots',
    category: 'Groceries',
    card: 'Monzo',
    date: '30/12/2026',
    amount: 1,
    region: 'United Kingdom',
  } as const;
  FinancialState.TRANSACTION.LIST = [boots];
  onTestFinished(() => void (FinancialState.TRANSACTION.LIST = []));
  await open('Shell');
  await userEvent.keyboard('{Control>}a{/Control}Petrol{Tab}');
  await vi.waitFor(() => expect(names()).toEqual(['Brixton Kitchen', 'Nadia Karim', 'Petrol']));
  await open('Brixton');
  await userEvent.keyboard('{Control>}a{/Control}Boots{Enter}');
  await vi.waitFor(() => expect(rowOf('27.50')!.querySelector<CustomSelect>('[data-bank_review_category]')!.value).toBe('Groceries'));
  const change = { configuredCard: 'Monzo' };
  EventBus.emit('BankSync:SettingChosen', change);
  expect(change).toEqual({ configuredCard: 'Monzo', inHand: ['r3', 'r1'] });
  button('27.50', 'Add to ledger').click();
  await vi.waitFor(() => expect(sent).toMatchObject([['/r1/import', { name: 'Boots', category: 'Groceries', inHand: ['r3'] }]]));
});

test('whoever paid is named where a payment bears a card’s name, and as income it bears theirs', async () => {
  const [, , { lumetoBankTransaction: meta }] = records;
  const classification = { ...meta.classification, ledger: 'CreditRepay', merchant: 'Amex', card: 'Amex' } as const;
  records[1] = { ...record('r2', 'J Harris', '60.00', { classification }), creditorName: undefined, debtorName: 'J HARRIS' };
  await news();
  await open('60.00');
  expect(rowOf('60.00')!.textContent).toContain('The bank calls it J HARRIS.');
  rowOf('60.00')!.querySelector<CustomSelect>('[data-bank_review_ledger]')!.selectValue('Income');
  expect(rowOf('60.00')!.querySelector<HTMLInputElement>('.bankReviewMerchantField')!.value).toBe('J Harris');
});

test('of thousands of records only those in view stand in the page, and more are read on the way down', async () => {
  records = Array.from({ length: 2000 }, (_, index) => record(`n${index}`, `Shop ${index}`, '-1.00'));
  await news();
  expect([
    document.querySelectorAll('.bankReviewRow').length < 100,
    document.getElementById('bankSyncReviewTabCount')!.textContent,
  ]).toEqual([true, '2000']);
  const scroller = document.getElementById('bankSyncReviewScroll')!;
  await vi.waitFor(() => {
    scroller.scrollTop = scroller.scrollHeight;
    expect(names()).toContain('Shop 1999');
  });
  expect(rowOf('Shop 1999')!.querySelector('.idList')!.textContent).toBe('2000');
});

test('whether the opening balance is without a payment that was on its way is asked in plain words', async () => {
  const { classification } = records[0].lumetoBankTransaction;
  records[0].lumetoBankTransaction.classification = { ...classification, reviewReasons: ['dated_ahead'] };
  await news();
  await open('Brixton');
  expect(rowOf('Brixton')!.textContent).toContain('includes this payment already, leave it out.');
  button('Brixton', 'Leave out').click();
  await vi.waitFor(() => expect(sent.map(([path]) => path)).toEqual([expect.stringContaining('r1/ignore')]));
  await open('Shell');
  expect(button('Shell', 'Add to ledger')).toBeDefined();
});

test('an account of which something waits asks for its card, also once that has left the settings', async () => {
  const isAsked = () => !document.getElementById('bankCardNotice')!.hidden;
  records = [record('r4', 'Shop 4', '-5.00')];
  await news();
  await vi.waitFor(() => expect(names()).toContain('Shop 4'));
  expect(isAsked()).toBe(false);
  accountCard = 'Renamed since';
  await news();
  expect(isAsked()).toBe(true);
  records = [];
  await news();
  expect(isAsked()).toBe(false);
  // It may hold that.
  FinancialState.REST_EASY.TOTALS = { reserve: 3000 };
  await news();
  expect(isAsked()).toBe(true);
  records = [record('r9', 'Smith', '-200.00')];
  records[0].lumetoBankTransaction.classification.category = '';
  await news();
  await open('Smith');
  const isSavingsAsked = () => rowOf('Smith')!.textContent!.includes('Moved into your savings?');
  expect(isSavingsAsked()).toBe(true);
  for (accountCard of ['Amex', 'Rava Devi']) {
    await news();
    expect([isAsked(), isSavingsAsked()]).toEqual([false, false]);
  }
});
