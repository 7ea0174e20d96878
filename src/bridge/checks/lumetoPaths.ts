type LumetoMethod = 'DELETE' | 'GET' | 'POST';

const LUMETO_ALLOWED_METHODS: readonly LumetoMethod[] = ['DELETE', 'GET', 'POST'];

interface PathRule {
  methods: readonly LumetoMethod[];
  pattern: RegExp;
}

const PLACEHOLDERS: Record<string, string> = {
  accountId: '[A-Za-z0-9][A-Za-z0-9._:-]{0,127}',
  country: '[A-Za-z]{2}',
  n: '[0-9]+',
  snippetId: '[0-9a-f-]+',
  uuid: '[0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[1-5][0-9a-fA-F]{3}-[89abAB][0-9a-fA-F]{3}-[0-9a-fA-F]{12}',
  year: '[0-9]{4}',
};

function rule(methods: readonly LumetoMethod[], prefix: string, ...paths: string[]): PathRule {
  const choices = paths.map((path) => path.replace(/\{(\w+)\}/g, (_text, name: string) => PLACEHOLDERS[name]!));
  return { methods, pattern: new RegExp(`^${prefix}(?:${choices.join('|')})$`) };
}

const ANY = LUMETO_ALLOWED_METHODS;

/** Sent without cookies, and cookies of their replies are dropped: the documentation is the same for everyone. */
const documentation = rule(['GET'], '/api/docs', '/manifest', '/snippets', '/snippets/{snippetId}/{n}');

/** All that the page may ask of the API server. A path must match as a whole, letter case as written. */
const LUMETO_ALLOWED_PATHS: readonly PathRule[] = [
  rule(ANY, '/', 'auth', 'create', 'forgot-password', 'forgot-password/verify', 'reset-password'),
  rule(ANY, '/verify-email', '', '/resend'),
  rule(ANY, '/account', '', '/delete', '/email-verification', '/email-verification/verify'),
  rule(['POST'], '/account', '/deletion-status'),
  rule(ANY, '/', 'onboarded', 'intro/seen'),
  rule(['GET'], '/api/product-tour', ''),
  rule(['POST'], '/api/product-tour', '/query'),
  rule(['POST'], '/qem', '/ingestion-token'),
  rule(['GET', 'POST'], '/api/notifications', ''),
  rule(['POST'], '/api/notifications', '/read', '/clear'),
  rule(['GET', 'POST'], '/api/reviews', '/mine'),
  rule(['GET'], '/api/content', '/whats-new'),
  documentation,

  rule(['GET'], '/api/snaptrade', '/brokerages', '/connections', '/activity', '/activity/{uuid}/details'),
  rule(['POST'], '/api/snaptrade', '/connections/portal', '/connections/{uuid}/reconnect', '/activity/{uuid}/review'),
  rule(['DELETE'], '/api/snaptrade', '/connections/{uuid}'),
  rule(['GET', 'POST'], '/api/snaptrade', '/capital', '/sync'),

  rule(['GET'], '/api/bank-sync', '/status', '/review', '/mappings'),
  rule(
    ['POST'],
    '/api/bank-sync',
    '/imports/seen',
    '/accounts/{accountId}',
    '/mappings/{uuid}/status',
    '/mappings/{uuid}/delete',
    '/review/{uuid}/(?:import|ignore|keep|remove|brokerage-transfer|restore|reconcile)',
  ),
  rule(['GET'], '/goCardless', '/institutions'),
  rule(ANY, '/goCardless', '/createRequisition', '/cancel', '/transactions', '/revoke', '/getBanks'),

  rule(
    ANY,
    '/api/',
    'config',
    'cards',
    'budgets',
    'budgets/subscription-insights',
    'budgets/subscription-tracking',
    'transactions/bootstrap',
    'sinking-funds',
    'portfolio',
    'merchant-icons/map',
    'merchant-icons/resolve-aliases',
    'credit/balances',
    'transaction/bulk',
    'transaction/filter-presets',
    'transaction/process',
    'bulk-import/mappings',
    'bulk-import/transactions',
    'financial/summary',
    'financial/activity',
    'financial/monthly-report',
    'financial/monthly-report/months',
    'financial/monthly-report/seen',
    'charts/gaussian',
    'services/nager/public-holidays/{year}/{country}',
  ),
  rule(
    ANY,
    '/insert/',
    'card',
    'config',
    'budget',
    'sinkingFund',
    'edit',
    'income',
    'spending',
    'credit',
    'restEasy',
    'bug-report',
    'loan/new',
    'loan/refinance',
    'loan/repayments',
  ),
  rule(['POST'], '/insert', '/budget/edit', '/sinkingFund/edit'),
  rule(
    ANY,
    '/delete/',
    'logout',
    'income',
    'spending',
    'credit',
    'restEasy',
    'loan',
    'loan/repayments',
    'bulk-import/mapping',
    'transaction/filter-preset',
  ),
  rule(['POST'], '/delete', '/loan/refinance'),
  rule(ANY, '/', 'insights', 'charts/heatmap', 'restEasy/engine', 'loans/engine', 'search/lookup', 'merchant-icons/report'),
];

export function isAllowedLumetoPath(path: string): boolean {
  return LUMETO_ALLOWED_PATHS.some(({ pattern }) => pattern.test(path));
}

export function isAllowedLumetoMethod(path: string, method: string): boolean {
  return LUMETO_ALLOWED_PATHS.some(({ methods, pattern }) => pattern.test(path) && methods.some((allowed) => allowed === method));
}

export function isDocumentationPath(path: string): boolean {
  return documentation.pattern.test(path);
}
