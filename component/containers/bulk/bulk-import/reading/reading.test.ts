import { expect, test } from 'vitest';
import { tidyMerchantText } from '#domain/merchantText';
import { findNamedCurrency, readAmounts } from './amounts';
import { readCsvTable } from './csvColumns';
import { readDays } from './days';
import { formatColumnValue } from './valueKey';

const columns = (text: string) => Object.fromEntries(readCsvTable(text).headers.map(({ label, rowValues }) => [label, rowValues]));
const pence = (cells: string[], region = 'United Kingdom') => readAmounts(cells, region).map((amount) => amount.pence);

test.each([
  ['quotes, also doubled, with line ends and delimiters inside', 'a,b\r\n"x, ""y""\nz",1\r\n', { a: ['x, "y"\nz'], b: ['1'] }],
  ['quotes in the middle of a cell, and one that never ends', 'a,b\nab"c,d"e,1\n2,"3,4\n5', { a: ['abc,de', '2'], b: ['1', '3,4\n5'] }],
  ['a quote that is an inch sign', 'a,b\n5" tube,1\n7" tube,2\n"9" tube",3', { a: ['5" tube', '7" tube', '9 tube"'], b: ['1', '2', '3'] }],
  ['lone carriage returns, empty lines and a byte-order mark', '\uFEFF a ,b\r\r , \r1,\r\r', { a: ['1'], b: [''] }],
  ['another delimiter in a line of its own', 'SEP=;\na;b\n1,5;2', { a: ['1,5'], b: ['2'] }],
  ['tabs, and lone carriage returns', 'sep=\t\ra\tb\r1,5\t2', { a: ['1,5'], b: ['2'] }],
  ['that line as spreadsheets save it', '"sep=;";;\na;b;c\n1,5;2;3', { a: ['1,5'], b: ['2'], c: ['3'] }],
  [
    'another delimiter that nothing names',
    'a;b, EUR;c\n1;2,50;3,00\n4;5,10;6,00',
    { a: ['1', '4'], 'b, EUR': ['2,50', '5,10'], c: ['3,00', '6,00'] },
  ],
  [
    'commas although a text has many other signs',
    'a,b\n1/12/2026,"x;y;z;w"\n2/12/2026,x;y;z;w',
    { a: ['1/12/2026', '2/12/2026'], b: ['x;y;z;w', 'x;y;z;w'] },
  ],
  ['details of the account above the names', 'Account:,12\nFrom:,1/12/2026\n\na,b,c\n1,2,3', { a: ['1'], b: ['2'], c: ['3'] }],
  [
    'numbers where nothing names the columns',
    '1/12/2026;x;-5,00\n2/12/2026;y;-6,00',
    { 'Column 1': ['1/12/2026', '2/12/2026'], 'Column 2': ['x', 'y'], 'Column 3': ['-5,00', '-6,00'] },
  ],
  ['remarks below the payments', 'a,b\n1/12/2026,5\nx,y,z', { a: ['1/12/2026', 'x'], b: ['5', 'y'] }],
  ['repeated and missing names', 'Amount,,Amount,\n1,2,3,\n4', { Amount: ['1', '4'], 'Column 2': ['2', ''], 'Amount 2': ['3', ''] }],
  [
    'an address above the names that has more commas than they have signs',
    'A Dupont, 12, rue X, Paris\nDate;Qui;Montant\n1/12/2026;x;-5,00',
    { Date: ['1/12/2026'], Qui: ['x'], Montant: ['-5,00'] },
  ],
  [
    'whole amounts above a second row of names',
    'a,b\n1/12/2026,45\nx,y,z\n2/12/2026,5,1',
    { a: ['1/12/2026', 'x', '2/12/2026'], b: ['45', 'y', '5'] },
  ],
  ['nothing', '\n \n', {}],
])('a file is read with %s', (_name, text, expected) => {
  expect(columns(text)).toEqual(expected);
});

test('values that differ in spacing or letter case are one, and empty cells are called Blank', () => {
  const [header] = readCsvTable('Payee,x\nGrocer,1\n GROCER ,1\n,1\nBig  Shop,1\nbig shop,1').headers;
  expect(header.values.map(({ id, label }) => [id, label])).toEqual([
    ['csv_0::value::0', 'Grocer'],
    ['csv_0::value::1', 'Blank'],
    ['csv_0::value::2', 'Big  Shop'],
  ]);
  expect([...header.valueIndexes]).toEqual([0, 0, 1, 2, 2]);
  expect(formatColumnValue('O’NEILL-SMITH & co/kg')).toBe('O’neill-Smith & Co/Kg');
});

test.each([
  [
    'signs of all kinds',
    ['(12.50)', '£(12.50)', '250-', '+3', '-£1,234.56', '£-1', '−7', '5.00 DR', '5.00 CR'],
    [-1250, -1250, -25000, 300, -123456, -100, -700, -500, 500],
  ],
  ['repayments marked on a card statement', ['12.50', '250.00CR', '3.20'], [-1250, 25000, -320]],
  ['repayments marked by a plus', ['£18.89', '+ £1,100.00', '+3.00'], [-1889, 110000, 300]],
  ['a decimal comma', ['1.234,56', '12,50', '1.234'], [123456, 1250, 123400]],
  ['a decimal point', ['1,234.56', '12.5', '1,234', '1.234'], [123456, 1250, 123400, null]],
  ['a minority that is written otherwise', ['12.50', '3.20', '12,50'], [1250, 320, null]],
  ['thousands by spaces, apostrophes and in the Indian way', ['1 234.50', "1'234.50", '1,23,456.00'], [123450, 123450, 12345600]],
  ['thousands alone, as the region writes them', ['1,234', '2,500'], [123400, 250000]],
  ['what could be two amounts', ['1.234', '2.500'], [null, null]],
  ['what is none', ['', 'n/a', '1.2.3', '12 50', '--', '5 apples', '1-2'], [null, null, null, null, null, null, null]],
])('amounts: %s', (_name, cells, expected) => {
  expect(pence(cells)).toEqual(expected);
});

test('a long text among the amounts takes no time', () => {
  const long = ['NATIONWIDE BUILDING SOCIETY', 'x'.repeat(50_000), '1 '.repeat(50_000), '+'.repeat(50_000), `${'-'.repeat(50_000)}1`];
  const start = performance.now();
  expect(pence(['12.50', ...long])).toEqual([1250, null, null, null, null, null]);
  expect(performance.now() - start).toBeLessThan(10_000);
});

test('a single comma counts as the region has it, and other currencies are never taken for the own', () => {
  expect(pence(['1.234'], 'Germany')).toEqual([123400]);
  expect(pence(['-$12.50', 'C$3.00'], 'Canada')).toEqual([-1250, 300]);
  expect(pence(['-12.455', '1,234.500', '3.000'], 'Kuwait')).toEqual([-1246, 123450, 300]);
  expect(readAmounts(['€100', '£5', '10.00 USD', 'GBP 3'], 'United Kingdom')).toEqual([
    { pence: null, foreign: 10000 },
    { pence: 500 },
    { pence: null, foreign: 1000 },
    { pence: 300 },
  ]);
});

test('a column’s name may say the currency of its amounts', () => {
  expect(['Amount (EUR)', 'Montant(EUROS)', 'Débit euros', 'Betrag (€)', 'Europe'].map(findNamedCurrency)).toEqual([
    'EUR',
    'EUR',
    'EUR',
    '€',
    '',
  ]);
});

test.each([
  ['day first, once one cell says so', ['05/06/2026', '13/05/26'], [20260605, 20260513]],
  ['month first, once one cell says so', ['05/13/2026', '05/06/2026'], [20260513, 20260506]],
  ['a minority in the other order', ['25/06/2026', '26/06/2026', '05/13/2026'], [20260625, 20260626, null]],
  [
    'names, ordinals and years first',
    ['3rd May, 2026', 'Sept 3 85', '3-May-2026', '2026-05-13T23:59:00Z', '20260513'],
    [20260503, 19850903, 20260503, 20260513, 20260513],
  ],
  ['times beside them', ['13.05.2026 10:32', '13 May 2026 10:32', '14:05, 13/05/2026'], [20260513, 20260513, 20260513]],
  ['what is none', ['31/04/2026', '29/02/2025', 'soon', '', '123456789'], [null, null, null, null, null]],
])('dates: %s', (_name, cells, expected) => {
  expect(readDays(cells, 'United Kingdom')).toEqual(expected);
});

test.each<[string, string[], string, number[]]>([
  ['as in the region without any hint', ['05/06/2026'], 'USA', [20260506]],
  ['as Canada’s banks write them', ['5/6/2026'], 'Canada', [20260506]],
  ['with the day first where others write to Canadians', ['05-06-2026'], 'Canada', [20260605]],
  ['otherwise than there when they would lie months ahead', ['02/01/2026', '02/09/2026'], 'United Kingdom', [20260201, 20260209]],
  ['as in the region although one is planned', ['01/06/2026', '12/06/2026'], 'United Kingdom', [20260601, 20260612]],
  [
    'with gaps, or a month in letters',
    ['30. 12. 2025', '2026. 05. 02.', '3/Mar/2026', '04MAR26'],
    'Hungary',
    [20251230, 20260502, 20260303, 20260304],
  ],
  ['with a short year in front', ['26-05-02', '26-04-30'], 'Sweden', [20260502, 20260430]],
])('dates are read %s', (_name, cells, region, expected) => {
  expect(readDays(cells, region, 20260606)).toEqual(expected);
});

test.each([
  ['POS01SEP STATOIL', 'STATOIL'],
  ['LIDL DANKT 0391 K2 16.09. 17:10', 'LIDL DANKT K2'],
  ['BEA 02.11.26/12.34 JUMBO', 'BEA JUMBO'],
  ['SPAR 2018-03-01T11:33:59 KFN 0', 'SPAR KFN 0'],
  ['MERCHANT NAME@12:34', 'MERCHANT NAME'],
  ['Varekjøp KIWI Dato 02.11 kl. 12.34', 'Varekjøp KIWI'],
  ['STARBUCKS 11/02 PURCHASE SEATTLE', 'STARBUCKS PURCHASE SEATTLE'],
  ['PAGAMENTO DEL 02.11.2026 DI EUR 1.042,10 COOP', 'PAGAMENTO DEL DI EUR COOP'],
  ['Buchungstext: SPOTIFY Ref. JO221C3G2E34JLMT/13874', 'Buchungstext: SPOTIFY'],
  ['Zelle payment to Dana Kowalski JPM99b10924', 'Dana Kowalski'],
  ['ZELLE TO KOWALSKI DANA ON 03/01 REF #RP0C7TZ2MB RENT', 'KOWALSKI DANA RENT'],
  ['EVERSOURCE       WEB_PAY    55012      WEB ID: 1041866001', 'EVERSOURCE WEB_PAY'],
  ['AMEX EPAYMENT    ACH PMT    M1438          WEB ID: 2005032111', 'AMEX EPAYMENT ACH PMT'],
  ['ATM WITHDRAWAL  004411  12/19100 CAMBRIDG', 'ATM WITHDRAWAL CAMBRIDG'],
  ['CAFE 1912 LEEDS', 'CAFE 1912 LEEDS'],
  ['10/10 OPTICS', '10/10 OPTICS'],
  ['STORE 24/7', 'STORE 24/7'],
])('one shop is one merchant: %s', (text, name) => {
  expect(tidyMerchantText(text)).toBe(name);
});
