/** What those routes are sent that only ask, though by POST. */
export const QUERIES = {
  'POST /api/transaction/process': {
    month: [0],
    months: [0],
    viewYear: [1],
    viewYears: [1],
    search: '',
    searchFields: ['all'],
    filter: 'none',
    filterMode: 'any',
  },
  'POST /charts/heatmap': { viewYear: [1], currency: '£' },
  'POST /api/charts/gaussian': { viewYear: [1], includeDpaAllocations: false },
  'POST /loans/engine': { loanId: null },
};
