import { pathOf, type AnswerOf, type BodyOf, type ParamOf, type QueryOf, type RouteName, type RoutesWith } from '#domain/api/contract';
import type { ApiReply } from '#domain/reply';

type NamesOf<Part> = Part extends unknown ? keyof Part & string : never;

/** What a request brings. The contract tells the names; each value may be anything and has to be checked. */
export interface Incoming<Name extends RouteName> {
  body: Record<NamesOf<BodyOf<Name>>, unknown>;
  query: { get(name: NamesOf<QueryOf<Name>>): string | null };
  params: Record<ParamOf<Name>, string>;
}

type Extras = Partial<Omit<ApiReply, 'success'>>;

/** The reply's own fields; `success` is added, and the versions that a write has raised. */
export type Outgoing<Name extends RouteName> = Name extends RoutesWith<{ answers: object }> ? AnswerOf<Name> & Extras : void | Extras;

/** A path as the web server writes it: "/api/snaptrade/connections/:id". */
export function urlOf(name: RouteName): string {
  return pathOf(name).replaceAll(/\{(\w+)\}/g, ':$1');
}
