import { getTourOptions, type TourOption } from '#containers/product-tour/tourCatalogue';

interface HelpTourOption extends TourOption {
  description: string;
}

export interface HelpTourGroup {
  key: string;
  label: string;
  description: string;
  options: HelpTourOption[];
}

const groups: readonly (Omit<HelpTourGroup, 'options'> & { tours: Record<string, string> })[] = [
  {
    key: 'complete',
    label: 'Complete Walkthrough',
    description: 'Start with every major Lumeto workflow.',
    tours: { full: 'Walk through Lumeto from start to finish.' },
  },
  {
    key: 'core',
    label: 'Everyday Workflow',
    description: 'Learn the areas used for day-to-day money tracking.',
    tours: {
      mainAccount: 'Read your primary financial snapshot.',
      transactions: 'Add, filter, and review ledger entries.',
      csvImport: 'Bring transaction history into Lumeto.',
      cashflow: 'Understand money moving in and out.',
      restEasy: 'Work with reserves and planned spending.',
    },
  },
  {
    key: 'planning',
    label: 'Planning & Position',
    description: 'Review planning tools and your wider position.',
    tours: {
      insights: 'Tour the complete planning workspace.',
      budgets: 'Create and monitor spending plans.',
      sinkingFunds: 'Plan for future purchases and goals.',
      loans: 'Track repayments, projections, and refinancing.',
      investments: 'Review positions and market context.',
      netWorth: 'Understand assets, liabilities, and position.',
      charts: 'Explore trend and distribution views.',
    },
  },
  {
    key: 'review',
    label: 'Review & Application',
    description: 'Explore reports, guidance, settings, and support.',
    tours: {
      monthlyReport: 'Review a completed monthly summary.',
      financialAudit: 'Inspect recent changes to your money.',
      documentation: 'Search and use the documentation library.',
      settings: 'Configure every Settings workspace.',
      bugReport: 'Send an issue with sanitised diagnostics.',
      logout: 'Understand sign-out and session clearing.',
    },
  },
];

/** The tours as the help page lists them; those that the catalogue doesn't have are left out. */
export function getHelpTourGroups(): HelpTourGroup[] {
  const known = getTourOptions();
  return groups.map(({ tours, ...group }) => ({
    ...group,
    options: Object.entries(tours).flatMap(([key, description]) =>
      known.filter((option) => option.key === key).map((option) => ({ ...option, description })),
    ),
  }));
}
