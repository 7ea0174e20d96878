import { pathOf, type ParamOf, type QueryOf, type RouteName } from '#domain/api/contract';
import { Endpoints } from './endpoints';

/** A member that isn't there where nothing can be said, and may be missing where nothing has to be. */
export type Part<Key extends string, Value> = [Value] extends [undefined]
  ? unknown
  : Partial<Value> extends Value
    ? { [Name in Key]?: Value }
    : { [Name in Key]: Value };

/** The argument after a route's name, which may be missing where the route needs nothing. */
export type Given<Value> = Value extends unknown ? (Partial<Value> extends Value ? [given?: Value] : [given: Value]) : never;

type Params<Name extends RouteName> = [ParamOf<Name>] extends [never] ? undefined : Record<ParamOf<Name>, string>;

/** What an address needs besides the route's name. */
export type Place<Name extends RouteName> = Name extends RouteName ? Part<'params', Params<Name>> & Part<'query', QueryOf<Name>> : never;

/** The full address of a route of the contract. Parameters are left out while undefined. */
export function addressOf<Name extends RouteName>(name: Name, ...[given]: Given<Place<Name>>): string {
  const { params = {}, query = {} } = (given ?? {}) as { params?: Record<string, string>; query?: object };
  const path = pathOf(name).replaceAll(/\{(\w+)\}/g, (_text, param: string) => encodeId(params[param]));
  const parameters = Object.entries(query).flatMap(([key, value]) => (value === undefined ? [] : [[key, String(value)]]));
  return Endpoints.URL(parameters.length > 0 ? `${path}?${new URLSearchParams(parameters)}` : path);
}

/** A colon may stand in a path, and the host knows account ids only with a plain one. */
function encodeId(id: string): string {
  return encodeURIComponent(id).replaceAll('%3A', ':');
}
