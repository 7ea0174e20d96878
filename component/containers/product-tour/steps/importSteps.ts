import type { TourStep } from './tourStep';

export const importSteps: readonly TourStep[] = [
  {
    action: 'bulkImport',
    selector: '.bulkImportDialog.isSavedMappingPickerOpen',
    fallback: '.bulkImportDialog',
    title: 'Bulk Import',
    description: 'A CSV file from your bank brings in months of transactions at once. A saved mapping spares you the set-up next time.',
  },
  {
    action: 'bulkImportSeed',
    selector: '#bulkImportHeaderList',
    fallback: '#bulkImportMapper',
    title: 'Demo CSV Loaded',
    description: 'Each column of the file is a block on the left. Its handle moves it, so that related columns can stand together.',
  },
  {
    action: 'bulkImportConnections',
    selector: '#bulkImportMapper',
    fallback: '.bulkImportDialog',
    title: 'Connection Nodes',
    description: 'A line tells Lumeto what a column holds. Dragging from a dot on the left to a field on the right draws one.',
  },
  {
    action: 'bulkImportIfBlock',
    selector: '.bulkImportConditionBlock:not(.bulkImportLabelBlock)',
    fallback: '#bulkImportConditionList',
    title: 'IF Blocks',
    description: 'An IF block treats rows differently, depending on what a column says. It helps when one file mixes income and spending.',
    example: 'If Flow says Debit, the row is added as spending.',
  },
  {
    action: 'bulkImportLabels',
    selector: '.bulkImportLabelBlock',
    fallback: '#bulkImportConditionList',
    title: 'Labels',
    description: 'A label fills in what the file leaves out, such as the card or the region. Every row gets the same value.',
  },
  {
    action: 'bulkImportCategories',
    selector: '#bulkImportWorkspace.isCategoryStep #bulkImportHeaderList',
    fallback: '#bulkImportMapper',
    title: 'Category Mapping',
    description: 'Each merchant needs its category only once, and all its rows follow. Untidy names can be changed here too.',
  },
  {
    action: 'bulkImportReview',
    selector: '#bulkImportReviewPanel:not([hidden])',
    fallback: '#bulkImportReviewList',
    title: 'Review Import',
    description: 'These rows will be added to your ledger. Until you upload them, each one can still be changed or deleted.',
  },
  {
    action: 'bulkEdit',
    selector: '#bulkEditDialog',
    fallback: '#bulkContainer',
    title: 'Bulk Edit',
    description: 'One rule changes or deletes many transactions together. The preview shows which rows match before anything happens.',
    example: 'Give every Pret A Manger purchase the category Coffee & Snacks.',
  },
];
