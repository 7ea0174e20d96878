import { contract, pathOf, type RouteName } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import type { ApiReply } from '#domain/reply';
import { EventBus } from '../eventBus';

declare module '../eventBus' {
  interface Topics {
    'ProductTour:Active': boolean;
    /** While the end of a tour puts the workspace back. */
    'ProductTour:Restoring': boolean;
  }
}

/** These leave alone what the tour covers with samples of its own. */
const ownAffairs: RouteName[] = [
  'POST /delete/logout',
  'POST /intro/seen',
  'POST /api/notifications',
  'POST /api/notifications/read',
  'POST /api/notifications/clear',
];
const queries = (Object.entries(contract) as [RouteName, Route][]).filter(([, { isQuery }]) => isQuery).map(([name]) => name);
const openRoutes: ReadonlySet<string> = new Set([...ownAffairs, ...queries]);

export function isTourActive(): boolean {
  return EventBus.get('ProductTour:Active') === true;
}

/** What opens now would lie under the tour's shade, where no key and no click gets. */
export function isUnderTour(): boolean {
  return isTourActive() || document.body.matches('.inProductTour');
}

/** The stores hold a made-up household's data. The end of a tour gives them back before it is over. */
export function areExamplesShown(): boolean {
  return isTourActive() && !EventBus.get('ProductTour:Restoring');
}

/** While the tour shows its samples, nothing of them may get into the user's own data. Null when the write may go ahead. */
export function refuseTourWrite(method: string, url: string): ApiReply | null {
  if (!isTourActive() || openRoutes.has(`${method.toUpperCase()} ${pathIn(url)}`)) return null;
  return { success: false, code: 'PRODUCT_TOUR', message: 'Nothing is saved during the product tour. End the tour, then try again.' };
}

/** The tour asks for its samples with these, and their versions aren't the user's. */
export function isTourRequest(url: string): boolean {
  return pathIn(url).startsWith(pathOf('GET /api/product-tour'));
}

function pathIn(url: string): string {
  return new URL(url, window.location.href).pathname;
}
