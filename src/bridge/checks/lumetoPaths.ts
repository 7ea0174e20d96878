import { contract, pathOf, type ParamOf, type RouteName } from '#domain/api/contract';
import type { Route } from '#domain/api/route';

type LumetoMethod = 'DELETE' | 'GET' | 'POST';

const LUMETO_ALLOWED_METHODS: readonly LumetoMethod[] = ['DELETE', 'GET', 'POST'];

interface PathRule {
  methods: readonly LumetoMethod[];
  pattern: RegExp;
}

/** What may stand in a path in the place of an id. */
const PLACEHOLDERS: Record<ParamOf<RouteName>, string> = {
  accountId: '[A-Za-z0-9][A-Za-z0-9._:-]{0,127}',
  country: '[A-Za-z]{2}',
  id: '[0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[1-5][0-9a-fA-F]{3}-[89abAB][0-9a-fA-F]{3}-[0-9a-fA-F]{12}',
  revision: '[0-9]+',
  snippetId: '[0-9a-f-]+',
  year: '[0-9]{4}',
};

export const SIGN_IN_PATH = pathOf('POST /auth');
export const SIGN_OUT_PATH = pathOf('POST /delete/logout');

/** Newer paths take the methods of the contract alone. With older ones all three pass, and the server refuses what it doesn't serve. */
const NEWER_AREAS = /^\/(?:qem|api\/(?:bank-sync|content|docs|notifications|product-tour|reviews|snaptrade))(?:\/|$)/;
const NEWER_PATHS = [
  '/account/deletion-status',
  '/delete/loan/refinance',
  '/goCardless/institutions',
  '/insert/budget/edit',
  '/insert/sinkingFund/edit',
];

/** All that the page may ask of the API server through the host. A path must match as a whole, letter case as written. */
const LUMETO_ALLOWED_PATHS: readonly PathRule[] = allowedPaths();

function allowedPaths(): PathRule[] {
  const methods = new Map<string, LumetoMethod[]>();
  for (const [name, route] of Object.entries<Route>(contract)) {
    if (route.isDirect) continue;
    const [method, path] = name.split(' ') as [LumetoMethod, string];
    methods.set(path, [...(methods.get(path) ?? []), method]);
  }
  return [...methods].map(([path, named]) => ({
    methods: NEWER_AREAS.test(path) || NEWER_PATHS.includes(path) ? named : LUMETO_ALLOWED_METHODS,
    pattern: new RegExp(`^${path.replace(/\{(\w+)\}/g, (_text, name: ParamOf<RouteName>) => PLACEHOLDERS[name])}$`),
  }));
}

export function isAllowedLumetoPath(path: string): boolean {
  return LUMETO_ALLOWED_PATHS.some(({ pattern }) => pattern.test(path));
}

export function isAllowedLumetoMethod(path: string, method: string): boolean {
  return LUMETO_ALLOWED_PATHS.some(({ methods, pattern }) => pattern.test(path) && methods.some((allowed) => allowed === method));
}

/** Sent without cookies, and cookies of their replies are dropped: the documentation is the same for everyone. */
export function isDocumentationPath(path: string): boolean {
  return path.startsWith('/api/docs/');
}
