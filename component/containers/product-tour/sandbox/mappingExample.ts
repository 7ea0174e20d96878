/*
 * Describes a saved CSV mapping as a small graph: columns, fixed labels and one condition are the
 * nodes, and the connections join them to their targets by id.
 */
import type { SavedMapping } from '#domain/savedMapping';

/**
 * The order counts, because the index makes the ids 'csv_0' to 'csv_4' that the connections name.
 * 'csv_4', the note, is left unconnected.
 */
const headers = ['Merchant', 'Amount', 'Date', 'Flow', 'Note'];

const labels = [
  { id: 'label_card', text: 'Card', value: 'Demo Current' },
  { id: 'label_region', text: 'Region', value: 'United Kingdom' },
  { id: 'label_description', text: 'Description', value: 'Imported during the product tour.' },
];

/** How the file of the household's bank was read last time. */
export function exampleMapping(): SavedMapping {
  // Blocks are stacked 62 apart: the fourth column has index 3 and sits at 64 + 186 = 250, the
  // third label at 306 + 124 = 430.
  return {
    version: 1,
    id: 'tour-bank-import-map',
    title: 'Bank CSV Preset',
    csvFileName: 'lumeto-tour-import.csv',
    headers: headers.map((label, index) => ({ id: `csv_${index}`, label, position: { x: 32, y: 64 + 62 * index } })),
    connections: [
      { source: 'csv_0', target: 'merchant' },
      { source: 'csv_1', target: 'amount' },
      { source: 'csv_2', target: 'date' },
      { source: 'csv_3', target: 'if_0::entry' },
      { source: 'if_0::condition::0', target: 'ledgerSpending' },
      { source: 'label_card', target: 'card' },
      { source: 'label_region', target: 'region' },
      { source: 'label_description', target: 'description' },
    ],
    labelBlocks: labels.map((label, index) => ({
      ...label,
      values: [label.value],
      collapsed: false,
      autoAlignTarget: '',
      position: { x: 300, y: 306 + 62 * index },
    })),
    conditionBlocks: [
      {
        id: 'if_0',
        collapsed: false,
        position: { x: 300, y: 198 },
        conditions: [{ id: 'if_0::condition::0', value: 'Debit', from: '', to: '' }],
      },
    ],
    leftOut: [],
    savedAt: new Date().toISOString(),
  };
}
