import { accounts } from './accounts';
import { bankReview } from './bankReview';
import { banks } from './banks';
import { brokerage } from './brokerage';
import { budgets } from './budgets';
import { bulkImport } from './bulkImport';
import { config } from './config';
import { guidance } from './guidance';
import { ledger } from './ledger';
import { ledgerChanges } from './ledgerChanges';
import { loans } from './loans';
import { merchants } from './merchants';
import { notifications } from './notifications';
import { reports } from './reports';
import { sinkingFunds } from './sinkingFunds';
import { usage } from './usage';

/** Everything that page and server say to each other. Server, host and page hold to it; routes stand with their field. */
export const contract = {
  ...accounts,
  ...bankReview,
  ...banks,
  ...brokerage,
  ...budgets,
  ...bulkImport,
  ...config,
  ...guidance,
  ...ledger,
  ...ledgerChanges,
  ...loans,
  ...merchants,
  ...notifications,
  ...reports,
  ...sinkingFunds,
  ...usage,
};

type Contract = typeof contract;

/** "GET /api/cards". */
export type RouteName = keyof Contract;

/** The routes whose entry says what `Facts` says. */
export type RoutesWith<Facts> = { [Name in RouteName]: Contract[Name] extends Facts ? Name : never }[RouteName];

export type BodyOf<Name extends RouteName> = Contract[Name] extends { body: infer Body } ? Body : undefined;

export type QueryOf<Name extends RouteName> = Contract[Name] extends { query: infer Query } ? Query : undefined;

/** The reply's own fields. */
export type AnswerOf<Name extends RouteName> = Contract[Name] extends { answers: infer Fields } ? Fields : object;

/** The ids in a path: `id` for "DELETE /api/snaptrade/connections/{id}". */
export type ParamOf<Name extends string> = Name extends `${string}{${infer Param}}${infer Rest}` ? Param | ParamOf<Rest> : never;

/** "/api/cards" for "GET /api/cards". */
export function pathOf(name: RouteName): string {
  return name.slice(name.indexOf(' ') + 1);
}
