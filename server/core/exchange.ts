import type { AnswerOf, BodyOf, ParamOf, QueryOf, RouteName, RoutesWith } from '#domain/api/contract';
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

/** As the web server writes it: "/api/snaptrade/connections/:id". */
export function pathOf(name: RouteName): string {
  return name.slice(name.indexOf(' ') + 1).replaceAll(/\{(\w+)\}/g, ':$1');
}
