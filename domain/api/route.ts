import type { ResourceName } from '../resources';

/** One thing that the page may ask of the server. Types stand in a `form`; what the server checks is its own affair. */
export type Route = Facts & (Kept | { signedBy?: never; keptAs?: never });

interface Facts {
  /** What the page sends. The server knows the names alone: every value has to be checked. */
  body?: object;
  /** Parameters in the address. */
  query?: object;
  /** The reply's own fields; `success`, `message` and the like stand in every reply. */
  answers?: object;
  /** A POST that only reads. */
  isQuery?: true;
  /** The page asks the server itself, past the host. */
  isDirect?: true;
  /** No page of ours asks for it and nobody serves it: the host lets it through, for pages and servers that know it. */
  isUnserved?: true;
}

interface Kept {
  /** The reply is kept on the page until one of these resources changes. */
  signedBy: readonly ResourceName[];
  /** The name under which it is kept. Others clear kept replies by name. */
  keptAs: string;
}

/** A part of an address in braces is an id; `src/bridge/checks/lumetoPaths.ts` says what each may look like. */
export type RouteTable = Record<`${'DELETE' | 'GET' | 'POST'} /${string}`, Route>;

/** Gives a type a place in the table; there is no value behind it. */
export function form<Form extends object>(): Form {
  return undefined as unknown as Form;
}
