import { addDays, dayOf, formatIsoDay } from '#domain/dates';
import { readCsvTable } from '../reading/csvColumns';
import { setConnection } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { getConditionEntryId } from '../session/items';
import { middleBlockRightGutter, setLabelBlockValues } from '../session/labels';
import { startImportSession } from '../session/loadedFile';
import { changeMerchantChoice } from '../session/merchantChoices';

declare module '#core/eventBus' {
  interface Topics {
    /** Shows the import at a stage of the tour's own file, whatever it showed before. */
    'BulkImport:ProductTourStep': { stage: TourStage };
    'BulkImport:ProductTourReset': void;
  }
}

/** Each goes on from those before it. */
const stages = ['seed', 'mapping', 'ifBlock', 'labels', 'categories', 'review'] as const;
export type TourStage = (typeof stages)[number];

interface Payment {
  text: string;
  amount: string;
  daysAgo: number;
  note: string;
  name: string;
  category: string;
}

const tesco = { text: 'TESCO LONDON 3287', name: 'Tesco', category: 'Groceries' };
const payments: readonly Payment[] = [
  { ...tesco, amount: '24.80', daysAgo: 9, note: 'Weekly groceries' },
  { text: 'TFL TRAVEL CHARGE', amount: '3.50', daysAgo: 8, note: 'Tube travel', name: 'Transport for London', category: 'Transport' },
  { ...tesco, amount: '18.20', daysAgo: 2, note: 'Top-up shop' },
  { text: 'PRET A MANGER 5521 LDN', amount: '6.75', daysAgo: 1, note: 'Lunch', name: 'Pret A Manger', category: 'Coffee & Snacks' },
];

const labels = {
  label_card: 'Demo Current',
  label_region: 'United Kingdom',
  label_description: 'Imported during the product tour.',
};

/** An import as it is at a stage, made anew each time: nobody can have changed anything of it. */
export function createTourSession(stage: TourStage): ImportSession {
  const session = startImportSession('lumeto-tour-import.csv', readCsvTable(writeFile()));
  const reaches = (other: TourStage) => stages.indexOf(stage) >= stages.indexOf(other);
  if (reaches('mapping')) connectColumns(session);
  if (reaches('ifBlock')) addConditionBlock(session);
  if (reaches('categories')) {
    nameMerchants(session);
    session.step = stage === 'review' ? 'review' : 'categories';
  }
  return session;
}

function writeFile(): string {
  const today = dayOf(new Date());
  const rows = payments.map(({ text, amount, daysAgo, note }) =>
    [text, amount, formatIsoDay(addDays(today, -daysAgo)), 'Debit', note].join(),
  );
  return ['Merchant,Amount,Date,Flow,Note', ...rows].join('\n');
}

function connectColumns(session: ImportSession): void {
  for (const block of session.labelBlocks) setLabelBlockValues(block, [labels[block.id as keyof typeof labels]]);
  setConnection(session, 'csv_0', 'merchant');
  setConnection(session, 'csv_1', 'amount');
  setConnection(session, 'csv_2', 'date');
}

/** Debits are spending. */
function addConditionBlock(session: ImportSession): void {
  const condition = { id: 'if_0::condition::0', value: 'Debit', from: '', to: '' };
  const block = { id: 'if_0', position: { x: -middleBlockRightGutter, y: 228 }, collapsed: false, conditions: [condition] };
  session.conditionBlocks = [block];
  session.conditionBlockIndex = 1;
  setConnection(session, 'csv_3', getConditionEntryId(block));
  setConnection(session, condition.id, 'ledgerSpending');
}

function nameMerchants(session: ImportSession): void {
  for (const value of session.headers[0].values) {
    const { name, category } = payments.find(({ text }) => text === value.rawValue)!;
    changeMerchantChoice(session, value, { name, category });
  }
}
