import { beforeEach, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import { FinancialState } from '#core/state/financialState';
import { formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { readCsvTable } from '../reading/csvColumns';
import { findDoubt } from '../reading/doubts';
import { toReviewedPayment } from '../review/filePayments';
import { getReviewTransactions } from '../review/reviewRows';
import { setConnection } from '../session/connections';
import { startImportSession } from '../session/loadedFile';
import { setLabelBlockValues } from '../session/labels';
import { column } from '../session/testing';
import { findInvalidRow } from '../steps/checks';
import { getFileNotes } from './fileNotes';
import { MappedRows } from './mappedRows';

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.DEBIT = ['Current'];
  FinancialState.TRANSACTION.LIST = [];
});

interface Mapping {
  merchant: string;
  date: string;
  amount: string;
  /** Which column an IF block asks, and what leads where. */
  ask?: [column: string, conditions: Record<string, string>];
  ledger?: string;
  region?: string;
}

const bySign = { '__condition:number:negative': 'ledgerSpending', '__condition:number:positive': 'ledgerIncome' };

function open(text: string, { ask, ledger, region, ...columns }: Mapping) {
  const table = readCsvTable(text);
  const session = startImportSession('bank.csv', { ...table, doubt: findDoubt(text, table) });
  for (const [target, label] of Object.entries(columns)) setConnection(session, column(session, label), target);
  const [header, conditions] = ask ?? [columns.amount, bySign];
  if (ledger) setConnection(session, column(session, columns.amount), ledger);
  else {
    const asked = Object.keys(conditions).map((value, index) => ({ id: `if_0::condition::${index}`, value, from: '', to: '' }));
    session.conditionBlocks = [{ id: 'if_0', position: { x: 0, y: 0 }, collapsed: false, conditions: asked }];
    setConnection(session, column(session, header), 'if_0::entry');
    for (const { id, value } of asked) setConnection(session, id, conditions[value as keyof typeof conditions]);
  }
  if (region) setLabelBlockValues(session.labelBlocks[1], [region]);
  const rows = new MappedRows(session);
  const read = rows.visible.map((row) => {
    const { pence, foreign, currency } = rows.getAmount(row);
    const day = rows.getDay(row);
    const amount = currency ? `${foreign} ${currency}` : pence;
    return `${day && formatDay(day)} ${rows.getText('merchant', row)} ${rows.getLedgerMode(row)} ${amount}`;
  });
  return { session, rows, read, notes: getFileNotes(session, rows), problem: findInvalidRow(rows) };
}

const americanFile = `Details,Posting Date,Description,Amount,Type,Balance,Check or Slip #
DEBIT,12/04/2026,STARBUCKS STORE 12345 SEATTLE WA 12/03,-3.40,DEBIT_CARD,100.00,,
DEBIT,12/02/2026,STARBUCKS STORE 12345 SEATTLE WA 12/01,-3.40,DEBIT_CARD,100.00,,
CREDIT,10/30/2026,ACME PAYROLL,"2,400.00",ACH_CREDIT,100.00,,`;
const britishFile = `Transaction Date,Type,Transaction Description,Debit Amount,Credit Amount,Balance
28/12/2026,DEB,COSTA COFFEE,3.40,,100.00
27/12/2026,FPI,J SMITH,,50.00,103.40
27/12/2026,DD,EDF ENERGY,120.00,,53.40`;
const britishColumns = { merchant: 'Transaction Description', date: 'Transaction Date' };

test.each<{ name: string; text: string; mapping: Mapping; read: string[]; notes?: string[] }>([
  {
    name: 'day and card number in the text, empty lines, commas at the end',
    text: `\nDate,Type,Description,Value,Balance,Account Number\n
28/12/2026,POS,"'1234 27DEC26 C , COSTA COFFEE , LONDON GB",-3.40,100.00,"'601234-12345678",
27/12/2026,POS,"'1234 24DEC26 CD , COSTA COFFEE , LONDON GB",-2.10,103.40,"'601234-12345678",`,
    mapping: { merchant: 'Description', date: 'Date', amount: 'Value' },
    read: ['28/12/2026 COSTA COFFEE, LONDON GB spending -340', '27/12/2026 COSTA COFFEE, LONDON GB spending -210'],
  },
  {
    name: 'payer and payee in two columns',
    text: `Buchungsdatum;Status;Zahlungspflichtige*r;Zahlungsempfänger*in;Umsatztyp;Betrag
30.12.26;Gebucht;ISSUER;REWE;Ausgang;-34,50
29.12.26;Gebucht;Elbwerk GmbH;Greta Petersen;Eingang;2.600,00
28.12.26;Gebucht;;Greta Petersen;Eingang;250,00`,
    mapping: { merchant: 'Zahlungsempfänger*in', date: 'Buchungsdatum', amount: 'Betrag' },
    read: ['30/12/2026 REWE spending -3450', '29/12/2026 Elbwerk GmbH income 260000', '28/12/2026 Greta Petersen income 25000'],
  },
  {
    name: 'sums in the text, and 0.00 where money went the other way',
    text: `Date,Merchant,Money Out,Money In
28/12/2026,"CARD PAYMENT TO COSTA COFFEE,3.40 GBP, RATE 1.00/GBP ON 27-12-2026",3.40,0.00
28/12/2026,BANK GIRO CREDIT ACME,0.00,2400.00`,
    mapping: { merchant: 'Merchant', date: 'Date', amount: 'Money Out', ledger: 'ledgerSpending' },
    read: ['28/12/2026 COSTA COFFEE spending 340', '28/12/2026 BANK GIRO CREDIT ACME spending 0'],
    notes: [
      'Delete "0.00" under View of "Money Out". 1 row has its amount in "Money In". Import this file once more for it, unless you have left it out.',
    ],
  },
  {
    name: 'days without any sign, numbers of single payments and line ends in the text',
    text: `Date,Text,Amount
28/12/2026,Kortköp 261227 ICA NARA,-89.00
28/12/2026,UPI-SWIGGY-SWIGGY@ICICI-123456789012-PAYMENT,-4.50
27/12/2026,"ACME\nSALARY",2000.00`,
    mapping: { merchant: 'Text', date: 'Date', amount: 'Amount' },
    read: [
      '28/12/2026 Kortköp ICA NARA spending -8900',
      '28/12/2026 UPI-SWIGGY-SWIGGY@ICICI-PAYMENT spending -450',
      '27/12/2026 ACME SALARY income 200000',
    ],
  },
  {
    name: 'fees beside the amounts',
    text: `Completed Date,Description,Amount,Fee,Currency
2026-12-28 04:00:00,Cash,-300.00,2.00,GBP
2026-12-28 04:00:00,Costa,-3.40,0.00,GBP
2026-12-28 04:00:00,Plan fee,0.00,7.99,GBP`,
    mapping: { merchant: 'Description', date: 'Completed Date', amount: 'Amount' },
    read: ['28/12/2026 Cash spending -30000', '28/12/2026 Costa spending -340'],
    notes: ['"Fee" has £9.99 that "Amount" may leave out, for "Cash", "Plan fee". Add it in the review, or type it in afterwards.'],
  },
  {
    name: 'fees alone, in rows that have neither money in nor out',
    text: `Date,Description,Money In,Money Out,Fee
28/12/2026,Costa,,-3.40,
27/12/2026,Salary,2400.00,,
26/12/2026,Account fee,,,-7.50`,
    mapping: {
      merchant: 'Description',
      date: 'Date',
      amount: 'Money Out',
      ask: ['Money Out', { '__condition:number:negative': 'ledgerSpending' }],
    },
    read: ['28/12/2026 Costa spending -340'],
    notes: [
      '1 row has its amount in "Money In". Import this file once more for it, unless you have left it out.',
      '"Fee" has £7.50 that "Money Out" may leave out, for "Account fee". Add it in the review, or type it in afterwards.',
    ],
  },
  {
    name: 'what a purchase abroad cost beside its local sum, card checks of nothing',
    text: `Date,Name,Amount,Currency,Local amount,Local currency,Address
28/12/2026,Café de Flore,-10.45,GBP,-12.00,EUR,"172 Bd\nSaint-Germain"
27/12/2026,Shell,0.00,GBP,0.00,GBP,
26/12/2026,Ann,18.00,GBP,18.00,GBP,`,
    mapping: { merchant: 'Name', date: 'Date', amount: 'Amount' },
    read: ['28/12/2026 Café de Flore spending -1045', '26/12/2026 Ann income 1800'],
  },
  {
    name: 'currencies row by row, and payments that were never completed',
    text: `Completed Date,Description,Amount,Fee,Currency,State
2026-12-28 04:00:00,Costa,-3.40,0.00,GBP,COMPLETED
2026-12-28 04:00:00,Café de Flore,-12.00,0.00,EUR,COMPLETED
,Hertz,-200.00,0.00,GBP,REVERTED`,
    mapping: { merchant: 'Description', date: 'Completed Date', amount: 'Amount' },
    read: ['28/12/2026 Costa spending -340', '28/12/2026 Café de Flore spending -1200 EUR', 'null Hertz spending -20000'],
    notes: ['1 row has no date that can be read: delete "Blank" under View of "Completed Date".'],
  },
  {
    name: 'payments that were never made',
    text: `Started Date,Description,Amount,State\n2026-12-28 04:00:00,Costa,-3.40,COMPLETED\n2026-12-27 04:00:00,Hertz,-200.00,REVERTED`,
    mapping: { merchant: 'Description', date: 'Started Date', amount: 'Amount' },
    read: ['28/12/2026 Costa spending -340', '27/12/2026 Hertz spending -20000'],
    notes: ['1 row isn’t paid, as "State" says: delete "REVERTED" under View.'],
  },
  {
    name: 'details of the account, other signs and what isn’t booked yet',
    text: `"Girokonto";"DE12 1203 0000"\n"Zeitraum:";"01.11.2026 - 30.11.2026"\n"Kontostand vom 30.11.2026:";"1.234,56 €"\n""
"Buchungsdatum";"Info";"Zahlungsempfänger";"Betrag (€)"
"30.11.26";"Umsatz vorgemerkt";"Shell";"-60,00"
"27.11.26";"Umsatz gebucht";"Rewe";"-1.042,10"`,
    mapping: { merchant: 'Zahlungsempfänger', date: 'Buchungsdatum', amount: 'Betrag (€)' },
    read: ['30/11/2026 Shell spending -6000 €', '27/11/2026 Rewe spending -104210 €'],
    notes: ['1 row isn’t paid, as "Info" says: delete "Umsatz vorgemerkt" under View.'],
  },
  {
    name: 'balances as if they were payments',
    text: `Date,Payee,Details,Amount\n01/12/2026,,Opening balance,100.00\n28/12/2026,Costa,Card,-3.40\n31/12/2026,,Turnover,3.40\n31/12/2026,,Closing balance,96.60`,
    mapping: { merchant: 'Payee', date: 'Date', amount: 'Amount' },
    read: [
      '01/12/2026 Blank income 10000',
      '28/12/2026 Costa spending -340',
      '31/12/2026 Blank income 340',
      '31/12/2026 Blank income 9660',
    ],
    notes: ['3 rows are no payments, as "Details" says: delete "Opening balance", "Turnover", "Closing balance" under View.'],
  },
  {
    name: 'all that it knows into one text, which is longer than a name can be',
    text: `Date,Text,Amount\n28/12/2026,${'Direct debit '.repeat(20)},-3.40`,
    mapping: { merchant: 'Text', date: 'Date', amount: 'Amount' },
    read: [`28/12/2026 ${'Direct debit '.repeat(15)}Direc spending -340`],
  },
  {
    name: 'the currency in the name of the column',
    text: `Booking Date,Partner Name,Amount (EUR),Original Amount,Original Currency\n2026-12-28,Café de Flore,-12.00,,`,
    mapping: { merchant: 'Partner Name', date: 'Booking Date', amount: 'Amount (EUR)' },
    read: ['28/12/2026 Café de Flore spending -1200 EUR'],
  },
  {
    name: 'purchases above zero, and texts of several lines that hold a day',
    text: `Date,Description,Amount,Extended Details,Address
28/12/2026,COSTA COFFEE,3.40,"COSTA\nLONDON 27/12/2026","1 HIGH ST\nLONDON"
20/12/2026,PAYMENT RECEIVED - THANK YOU,-500.00,,`,
    mapping: {
      merchant: 'Description',
      date: 'Date',
      amount: 'Amount',
      ask: ['Amount', { '__condition:number:positive': 'ledgerSpending', '__condition:number:negative': 'ledgerCreditRepayment' }],
    },
    read: ['28/12/2026 COSTA COFFEE spending 340', '20/12/2026 PAYMENT RECEIVED - THANK YOU creditRepayment -50000'],
  },
  {
    name: 'months first, as one day tells',
    text: americanFile,
    mapping: { merchant: 'Description', date: 'Posting Date', amount: 'Amount' },
    read: [
      '04/12/2026 STARBUCKS STORE SEATTLE WA spending -340',
      '02/12/2026 STARBUCKS STORE SEATTLE WA spending -340',
      '30/10/2026 ACME PAYROLL income 240000',
    ],
  },
  {
    name: 'months first, as the chosen country tells',
    text: americanFile.replace('10/30', '12/01'),
    mapping: { merchant: 'Description', date: 'Posting Date', amount: 'Amount', region: 'USA' },
    read: [
      '04/12/2026 STARBUCKS STORE SEATTLE WA spending -340',
      '02/12/2026 STARBUCKS STORE SEATTLE WA spending -340',
      '01/12/2026 ACME PAYROLL income 240000',
    ],
    notes: ['Amounts are taken for £. If the bank writes them in $, call their column "Amount (USD)" in the file and open it again.'],
  },
])('a bank writes $name', ({ text, mapping, read, notes = [] }) => {
  expect(open(text, mapping)).toMatchObject({ read, notes });
});

test.each<[string, string, Mapping, string]>([
  [
    'days that may be months',
    americanFile.replace('10/30', '12/01'),
    { merchant: 'Description', date: 'Posting Date', amount: 'Amount' },
    '"12/04/2026" is read as 12 April. If it is 4 December, choose the bank’s country under Region.',
  ],
  [
    'days in words of another language',
    'Datum,Wer,Betrag\n3. Dezember 2026,Rewe,-5.00\n4. Dezember 2026,Aldi,-6.00',
    { merchant: 'Wer', date: 'Datum', amount: 'Betrag' },
    'No dates can be read in "Datum": "3. Dezember 2026", "4. Dezember 2026". Write them as 31/12/2026 in the file and open it again.',
  ],
  [
    'kinds of payments that no condition asks for',
    'Date,Who,Type,Amount\n1/12/2026,Costa,Card,-3.40\n1/12/2026,EDF,Direct Debit,-120.44\n2/12/2026,Acme,Bacs,2400.00\n2/12/2026,Card check,Check,0.00',
    { merchant: 'Who', date: 'Date', amount: 'Amount', ask: ['Type', { Card: 'ledgerSpending' }] },
    '2 rows stay out, £2,520.44 in all, as no condition asks for "Direct Debit", "Bacs". Add one, or delete the value under View.',
  ],
  [
    'an amount that can’t be read',
    'Date,Who,Amount\n1/12/2026,Costa,-3.40\n1/12/2026,Rent,-600.00\n2/12/2026,Acme,2400.00\n2/12/2026,Bus,-12.455',
    { merchant: 'Who', date: 'Date', amount: 'Amount' },
    '1 row stays out, as "-12.455" can’t be read as an amount. Write it as 1234.50 in the file and open it again, or delete it under View of "Amount".',
  ],
  [
    'money out among money in',
    'Date,Who,Type,Amount\n1/12/2026,Costa,Card,-3.40\n1/12/2026,Rent,Faster payment,-600.00',
    { merchant: 'Who', date: 'Date', amount: 'Amount', ask: ['Type', { Card: 'ledgerSpending', 'Faster payment': 'ledgerIncome' }] },
    'Income and Spending both get amounts below zero. An IF block on the amount tells them apart: look at "Rent".',
  ],
])('what has to be known of a file is said: %s', (_name, text, mapping, note) => {
  expect(open(text, mapping).notes).toEqual([note]);
});

test('the last check advises the same where no day can be read', () => {
  const { notes, problem } = open('Datum,Wer,Betrag\n3. Dezember 2026,Rewe,-5.00', { merchant: 'Wer', date: 'Datum', amount: 'Betrag' });
  expect(notes).toEqual([problem]);
});

test('a file with two columns of amounts comes in twice, and says so until it has', () => {
  const out = open(`${britishFile}\n,,Total,123.40,50.00,`, { ...britishColumns, amount: 'Debit Amount', ledger: 'ledgerSpending' });
  expect(out.notes).toEqual([
    'Delete "Blank" under View of "Debit Amount". 1 row has its amount in "Credit Amount". Import this file once more for it, unless you have left it out.',
    '1 row has no date that can be read: delete "Blank" under View of "Transaction Date".',
  ]);
  const paid = (date: string, amount: number): LedgerEntry => ({ ledger: 'Spending', date, amount, name: '', category: '' });
  FinancialState.TRANSACTION.LIST = [paid('28/12/2026', 3.4), paid('27/12/2026', 120)];
  const into = open(britishFile, { ...britishColumns, amount: 'Credit Amount', ledger: 'ledgerIncome' });
  expect(into.notes).toEqual(['Delete "Blank" under View of "Credit Amount". 2 rows have no amount.']);
});

test('a salary is known again by what earlier files were read as, and compared by who has paid it', () => {
  const text = 'Date,Payer,Payee,Amount\n28/12/2026,ACME,J SMITH,2400.00\n';
  const { session, rows } = open(text, { merchant: 'Payee', date: 'Date', amount: 'Amount' });
  const [salary] = getReviewTransactions(session, rows).map(toReviewedPayment);
  expect(salary).toMatchObject({ originalMerchant: 'ACME', inFile: { originalMerchant: 'J SMITH' } });
});
