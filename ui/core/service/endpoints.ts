import { settings } from '#settings';

/** A colon may stand in a path, and the host's list of paths knows account ids only with a plain one. */
function encodeId(id: string): string {
  return encodeURIComponent(id).replaceAll('%3A', ':');
}

function byId(before: string, after = ''): (id: string) => string {
  return (id) => `${before}${encodeId(id)}${after}`;
}

const LUMETO = {
  PROTOCOL: 'https',
  HOST: settings.apiHost as string,
  PORT: '',

  AUTH: '/auth',
  CREATE: '/create',
  FORGOT_PASSWORD: '/forgot-password',
  FORGOT_PASSWORD_VERIFY: '/forgot-password/verify',
  VERIFY_EMAIL: '/verify-email',
  RESEND_VERIFY_EMAIL: '/verify-email/resend',
  RESET_PASSWORD: '/reset-password',
  ACCOUNT: '/account',
  ACCOUNT_DELETE: '/account/delete',
  ACCOUNT_EMAIL_VERIFICATION: '/account/email-verification',
  ACCOUNT_EMAIL_VERIFICATION_VERIFY: '/account/email-verification/verify',
  ONBOARDED: '/onboarded',
  INTRO_SEEN: '/intro/seen',
  RELEASE_NOTES: '/api/content/whats-new',
  PRODUCT_TOUR: '/api/product-tour',
  PRODUCT_TOUR_QUERY: '/api/product-tour/query',

  BOOT_CONFIG: '/api/config',
  BOOT_CARDS: '/api/cards',
  BOOT_BUDGETS: '/api/budgets',
  BOOT_TRANSACTIONS: '/api/transactions/bootstrap',
  BOOT_SINKING_FUNDS: '/api/sinking-funds',
  BOOT_PORTFOLIO: '/api/portfolio',
  BOOT_MERCHANT_MAP: '/api/merchant-icons/map',

  SNAPTRADE_CONNECTIONS: '/api/snaptrade/connections',
  SNAPTRADE_SYNC: '/api/snaptrade/sync',
  SNAPTRADE_CAPITAL: '/api/snaptrade/capital',
  SNAPTRADE_BROKERAGES: '/api/snaptrade/brokerages',
  SNAPTRADE_PORTAL: '/api/snaptrade/connections/portal',
  SNAPTRADE_RECONNECT: byId('/api/snaptrade/connections/', '/reconnect'),
  SNAPTRADE_DISCONNECT: byId('/api/snaptrade/connections/'),

  RESOLVE_MERCHANT_ALIASES: '/api/merchant-icons/resolve-aliases',
  LOOKUP: '/search/lookup',
  REPORT_MERCHANT_ICON: '/merchant-icons/report',

  CREDIT_BALANCES: '/api/credit/balances',
  EDIT: '/insert/edit',
  BULK_TRANSACTION: '/api/transaction/bulk',
  TRANSACTION_FILTER_PRESETS: '/api/transaction/filter-presets',
  DELETE_TRANSACTION_FILTER_PRESET: '/delete/transaction/filter-preset',
  BULK_IMPORT_MAPPINGS: '/api/bulk-import/mappings',
  BULK_IMPORT_TRANSACTIONS: '/api/bulk-import/transactions',
  DELETE_BULK_IMPORT_MAPPING: '/delete/bulk-import/mapping',
  HEATMAP: '/charts/heatmap',
  GAUSSIAN: '/api/charts/gaussian',
  REST_EASY_ENGINE: '/restEasy/engine',

  FINANCIAL_SUMMARY: '/api/financial/summary',
  FINANCIAL_ACTIVITY: '/api/financial/activity',
  MONTHLY_REPORT: '/api/financial/monthly-report',
  MONTHLY_REPORT_MONTHS: '/api/financial/monthly-report/months',
  MONTHLY_REPORT_SEEN: '/api/financial/monthly-report/seen',
  BUDGET_SUBSCRIPTION_INSIGHTS: '/api/budgets/subscription-insights',
  BUDGET_SUBSCRIPTION_TRACKING: '/api/budgets/subscription-tracking',

  GET_BANKS: '/goCardless/getBanks',
  BANK_INSTITUTIONS: '/goCardless/institutions',
  BANK: '/goCardless/createRequisition',
  CANCEL: '/goCardless/cancel',
  REVOKE: '/goCardless/revoke',
  SSE: '/goCardless/events/bank-connections',
  REALTIME_EVENTS: '/api/events',

  BANK_SYNC_STATUS: '/api/bank-sync/status',
  BANK_SYNC_REVIEW: '/api/bank-sync/review',
  BANK_SYNC_SEEN: '/api/bank-sync/imports/seen',
  BANK_SYNC_ACCOUNT: byId('/api/bank-sync/accounts/'),
  BANK_SYNC_MAPPINGS: '/api/bank-sync/mappings',
  BANK_SYNC_MAPPING_STATUS: byId('/api/bank-sync/mappings/', '/status'),
  BANK_SYNC_MAPPING_DELETE: byId('/api/bank-sync/mappings/', '/delete'),
  BANK_SYNC_IMPORT: byId('/api/bank-sync/review/', '/import'),
  BANK_SYNC_RECONCILE: byId('/api/bank-sync/review/', '/reconcile'),
  BANK_SYNC_IGNORE: byId('/api/bank-sync/review/', '/ignore'),
  BANK_SYNC_KEEP: byId('/api/bank-sync/review/', '/keep'),
  BANK_SYNC_REMOVE: byId('/api/bank-sync/review/', '/remove'),
  BANK_SYNC_RESTORE: byId('/api/bank-sync/review/', '/restore'),
  BANK_SYNC_BROKERAGE_TRANSFER: byId('/api/bank-sync/review/', '/brokerage-transfer'),
  BROKERAGE_ACTIVITY: '/api/snaptrade/activity',
  BROKERAGE_ACTIVITY_DETAILS: byId('/api/snaptrade/activity/', '/details'),
  BROKERAGE_ACTIVITY_REVIEW: byId('/api/snaptrade/activity/', '/review'),
};

/** Every address that the page asks of the API server. */
export const Endpoints = {
  LUMETO,

  /** The full address of a path, on the API server unless another host is named. */
  URL(path: string, host = LUMETO.HOST, port?: string, protocol?: string): string {
    const isApiHost = host === LUMETO.HOST;
    const scheme = protocol ?? (isApiHost ? LUMETO.PROTOCOL : 'https');
    const usedPort = port ?? (isApiHost ? LUMETO.PORT : '');
    return `${scheme}://${host}${usedPort && `:${usedPort}`}${path}`;
  },

  /** The picture of a bank's logo, whose path tells which of the two image hosts has it. */
  BANK_LOGO(path: string): string {
    return `https://${path.startsWith('/ais/') ? settings.bankLogoHost : settings.bankIconHost}${path}`;
  },

  /** The picture of a merchant's icon. */
  RESOLVE_ICONS(hash: string): string {
    return `https://${settings.merchantIconHost}/merchants/${hash}.webp`;
  },
};
