/*
 * Holds two checks on the page's API requests, one in the bridge and one in the host's proxy, to
 * the same expectations. A table lists the allowed paths by their methods; from it the tests
 * derive requests that must pass and close neighbours that must not. Each check is reduced to a
 * verdict, either 'passes' or its error message, so both sides must agree down to the wording. A
 * path added to or taken from the allowlist has to change in the table too.
 */
import { describe, expect, test } from 'vitest';
import { normaliseLumetoRequest } from '#bridge/checks/lumetoRequest';
import { apiOrigin, settings } from '#settings';
import { MemoryJar } from '../../testing/memoryJar.ts';
import { ApiCookies } from './apiCookies.ts';
import { LumetoProxy } from './lumetoProxy.ts';

/**
 * Fills the places in the paths where an identifier belongs. Its third group starts with 4, the
 * version digit of a UUID, which one of the refused paths changes to 6.
 */
const id = '0f8fad5b-d9cb-469f-a165-70867728950e';

/** Every path the page may ask for, by the methods that go with it. */
const allowed: Record<string, string[]> = {
  'DELETE GET POST': [
    '/auth',
    '/create',
    '/forgot-password',
    '/forgot-password/verify',
    '/reset-password',
    '/verify-email',
    '/verify-email/resend',
    '/account',
    '/account/delete',
    '/account/email-verification',
    '/account/email-verification/verify',
    '/onboarded',
    '/intro/seen',
    '/api/config',
    '/api/cards',
    '/api/budgets',
    '/api/budgets/subscription-insights',
    '/api/budgets/subscription-tracking',
    '/api/transactions/bootstrap',
    '/api/sinking-funds',
    '/api/portfolio',
    '/api/merchant-icons/map',
    '/api/merchant-icons/resolve-aliases',
    '/api/credit/balances',
    '/api/transaction/bulk',
    '/api/transaction/filter-presets',
    '/api/transaction/process',
    '/api/bulk-import/mappings',
    '/api/bulk-import/transactions',
    '/api/charts/gaussian',
    '/api/financial/summary',
    '/api/financial/activity',
    '/api/financial/monthly-report',
    '/api/financial/monthly-report/months',
    '/api/financial/monthly-report/seen',
    '/api/services/nager/public-holidays/2026/gb',
    '/insert/card',
    '/insert/config',
    '/insert/budget',
    '/insert/sinkingFund',
    '/insert/edit',
    '/insert/income',
    '/insert/spending',
    '/insert/credit',
    '/insert/restEasy',
    '/insert/bug-report',
    '/insert/loan/new',
    '/insert/loan/refinance',
    '/insert/loan/repayments',
    '/delete/logout',
    '/delete/income',
    '/delete/spending',
    '/delete/credit',
    '/delete/restEasy',
    '/delete/loan',
    '/delete/loan/repayments',
    '/delete/bulk-import/mapping',
    '/delete/transaction/filter-preset',
    '/goCardless/createRequisition',
    '/goCardless/cancel',
    '/goCardless/transactions',
    '/goCardless/revoke',
    '/goCardless/getBanks',
    '/insights',
    '/charts/heatmap',
    '/restEasy/engine',
    '/loans/engine',
    '/search/lookup',
    '/merchant-icons/report',
  ],
  'GET POST': ['/api/notifications', '/api/reviews/mine', '/api/snaptrade/capital', '/api/snaptrade/sync'],
  GET: [
    '/api/product-tour',
    '/api/snaptrade/brokerages',
    '/goCardless/institutions',
    '/api/content/whats-new',
    '/api/docs/manifest',
    '/api/docs/snippets',
    '/api/docs/snippets/0a-9f/12',
    '/api/snaptrade/connections',
    '/api/snaptrade/activity',
    `/api/snaptrade/activity/${id}/details`,
    '/api/bank-sync/status',
    '/api/bank-sync/review',
    '/api/bank-sync/mappings',
  ],
  POST: [
    '/account/deletion-status',
    '/api/product-tour/query',
    '/qem/ingestion-token',
    '/api/notifications/read',
    '/api/notifications/clear',
    '/insert/budget/edit',
    '/insert/sinkingFund/edit',
    '/delete/loan/refinance',
    '/api/snaptrade/connections/portal',
    `/api/snaptrade/connections/${id}/reconnect`,
    `/api/snaptrade/activity/${id}/review`,
    '/api/bank-sync/imports/seen',
    `/api/bank-sync/mappings/${id}/status`,
    `/api/bank-sync/mappings/${id}/delete`,
    ...['import', 'ignore', 'keep', 'remove', 'brokerage-transfer', 'restore', 'reconcile'].map(
      (action) => `/api/bank-sync/review/${id}/${action}`,
    ),
    `/api/bank-sync/accounts/${'a'.repeat(128)}`,
    '/api/bank-sync/accounts/7._:-',
  ],
  DELETE: [`/api/snaptrade/connections/${id}`],
};

/**
 * Near misses of allowed paths, each wrong in one respect: a bare prefix such as /insert/loan,
 * capitals in /API/config, a year of two digits, an account name starting with a hyphen or one
 * character over the 128 that pass. The path with dots resolves to /admin before it is compared,
 * and %2F isn't read as a slash.
 */
const refusedPaths = [
  '/',
  '/api',
  '/API/config',
  '/api/events',
  '/qem/events/batch',
  '/verify-email/other',
  '/insert',
  '/insert/loan',
  '/api/docs',
  '/api/config/../../admin',
  '/api%2Fconfig',
  '/api/docs/snippets/0A/1',
  '/api/docs/snippets/0a/x',
  '/api/bank-sync/accounts/-a',
  `/api/bank-sync/accounts/${'a'.repeat(129)}`,
  `/api/snaptrade/connections/${id.replace('-4', '-6')}`,
  `/api/bank-sync/review/${id}/other`,
  '/api/services/nager/public-holidays/26/gb',
];

/**
 * The transport answers 200 to whatever reaches it, so a request that gets through the check
 * resolves without a network. Proxy and cookie jar are new for each call, and no verdict depends
 * on an earlier one.
 */
function createProxy() {
  const sent: unknown[] = [];
  const transport = {
    requestHttps: async (request: unknown) => {
      sent.push(request);
      return { statusCode: 200, statusMessage: 'OK', headers: {}, body: '' };
    },
  };
  return { proxy: new LumetoProxy(transport, new ApiCookies(new MemoryJar())), sent };
}

// Everything inside runs twice, once for each side. The bridge's check throws directly, but within
// an async function that becomes a rejection, like the proxy's.
describe.each([
  ['bridge', async (options: unknown) => void normaliseLumetoRequest(options)],
  ['host', async (options: unknown) => void (await createProxy().proxy.requestLumeto(options))],
])('the check on the %s', (_side, check) => {
  // Turns a rejection into its message, so that passing and failing can be compared as plain
  // strings.
  const verdict = (options: unknown) =>
    check(options).then(
      () => 'passes',
      (error: Error) => error.message,
    );

  test('passes every path of the table with its own methods only, and none of its neighbours', async () => {
    // Mismatches are gathered instead of asserted one by one; a failing run then lists all wrong
    // paths at once.
    const wrong: string[] = [];
    for (const [methods, paths] of Object.entries(allowed))
      for (const path of paths) {
        // Eight requests for each path: five methods and three altered paths. For
        // /api/product-tour, GET passes and the other four are refused for their method, while a
        // trailing slash, an extra segment or a leading /x is refused for the path. So no entry
        // may be another entry followed by /other, and a pattern that isn't anchored at both ends
        // shows up here.
        const expected: [string, unknown][] = [
          ...['DELETE', 'GET', 'POST', 'PATCH', 'PUT'].map((method): [string, unknown] => [
            methods.split(' ').includes(method) ? 'passes' : 'Lumeto method is not allowed',
            { url: apiOrigin + path, method },
          ]),
          ['Lumeto path is not allowlisted', { url: `${apiOrigin}${path}/` }],
          ['Lumeto path is not allowlisted', { url: `${apiOrigin}${path}/other` }],
          ['Lumeto path is not allowlisted', { url: `${apiOrigin}/x${path}` }],
        ];
        for (const [answer, options] of expected)
          if ((await verdict(options)) !== answer) wrong.push(`${JSON.stringify(options)}: not "${answer}"`);
      }
    // These carry no method, and the message expected is the one about the path.
    for (const path of refusedPaths) if ((await verdict({ url: apiOrigin + path })) !== 'Lumeto path is not allowlisted') wrong.push(path);
    expect(wrong).toEqual([]);
  });

  const url = `${apiOrigin}/api/config`;
  // The first column is the verdict, the second the request. The passing rows show what is
  // tolerated: a query and a fragment, a method in small letters, null for headers or body, an
  // origin in capitals with a port, dots that resolve to an allowed path, and header names with
  // spaces around them or an undefined value. Among the refused, arrays and a Map are objects to
  // JavaScript but not accepted as options, and the changed hosts put something before or after
  // the real name, which a comparison by ending or beginning would let through.
  test.each([
    ['passes', { url }],
    ['passes', { url: `${url}?month=2#top`, method: 'get', headers: null, body: null }],
    ['passes', { url: `${apiOrigin.toUpperCase()}:8443/api/x/../config` }],
    ['passes', { url, headers: { ' X-CSRF-Token ': 'token', 'If-None-Match': undefined } }],
    ['Lumeto body must be a string', { url, method: 'POST', body: 5 }],
    ['Lumeto options must be an object', []],
    ['Lumeto options must be an object', null],
    ['Lumeto options must be an object', new Map()],
    ['Lumeto options contains an unsupported key', { url, path: '/api/cards' }],
    ['Invalid URL', {}],
    ['Invalid URL', { url: '/api/config' }],
    ['Lumeto URL is not allowed', { url: url.replace('https', 'http') }],
    ['Lumeto URL is not allowed', { url: url.replace('//', '//user@') }],
    ['Lumeto URL is not allowed', { url: url.replace('//', '//:password@') }],
    ['Lumeto URL is not allowed', { url: url.replace('//', '//x.') }],
    ['Lumeto URL is not allowed', { url: url.replace(settings.apiHost, `${settings.apiHost}.example.com`) }],
    ['Lumeto headers must be an object', { url, headers: [['accept', 'text/plain']] }],
    ['Lumeto headers contain an unsupported key', { url, headers: { Authorization: 'x' } }],
    ['Lumeto headers contain an unsupported key', { url, headers: { Cookie: 'x' } }],
    ['Lumeto header values must be strings', { url, headers: { Accept: ['a', 'b'] } }],
  ])('%s: %o', async (answer, options) => expect(await verdict(options)).toBe(answer));

  test('takes a body of 5 MiB and not a byte more', async () => {
    // Each é takes two bytes in UTF-8, so 2,621,440 of them make 5,242,880 bytes, exactly 5 MiB.
    // Counting characters instead would see only half of that and let the next body pass too,
    // which is one byte longer.
    const body = 'é'.repeat(2_621_440);
    expect(await verdict({ url, method: 'POST', body })).toBe('passes');
    expect(await verdict({ url, method: 'POST', body: `${body}x` })).toBe('Lumeto body exceeded size limit');
  });
});
