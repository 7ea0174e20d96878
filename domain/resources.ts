/** The server's resources; each has a version that rises with every change of it. */
export const RESOURCE_NAMES = [
  'bankSync',
  'banks',
  'bankConnectionIdentityV1',
  'bulkImportMap',
  'budgets',
  'cards',
  'config',
  'filterPresets',
  'loans',
  'merchantMap',
  'notifications',
  'portfolio',
  'restEasy',
  'sinkingFunds',
  'transactions',
] as const;

export type ResourceName = (typeof RESOURCE_NAMES)[number];

export type ResourceVersions = Partial<Record<ResourceName, number>>;
