import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { ledgerBootstrap } from './engines/bootstrap';
import { cardBalances } from './engines/cards';
import { spendingDistribution } from './engines/distribution';
import { spendingHeatMap } from './engines/heatMap';
import { processTransactions } from './engines/process';
import { reserveEngine } from './engines/reserve';
import { financialSummary } from './engines/summary';
import { findTrade } from './entries';
import { readProcessQuery } from './query';
import { readReserve } from './reserve';
import { readLedgerData, readWealth } from './userData';

export function readingRoutes(routes: Routes, context: ServerContext): void {
  routes.read('GET /api/transactions/bootstrap', ({ user }) => {
    const { book, today } = readLedgerData(context, user.id);
    return ledgerBootstrap(book, today);
  });
  /** A page that lists the newest rows already is spared them: of a big ledger they are megabytes. */
  routes.query('POST /api/transaction/process', ({ user, body, query }) => {
    const { data, ...processed } = processTransactions(readLedgerData(context, user.id), readProcessQuery(body));
    const isListed = Number(query.get('listed')) === context.changes.versions(user.id).transactions;
    return isListed ? processed : { data, ...processed };
  });
  routes.read('GET /api/credit/balances', ({ user }) => {
    const { book, cards } = readLedgerData(context, user.id);
    return { cardBalances: cardBalances(book, cards) };
  });
  routes.query('POST /charts/heatmap', ({ user, body }) => {
    const [{ book, today }, { years, currency }] = [readLedgerData(context, user.id), readProcessQuery(body)];
    return { ...spendingHeatMap(book, years, today, currency) };
  });
  routes.query('POST /api/charts/gaussian', ({ user, body }) => {
    const { book, buckets, today } = readLedgerData(context, user.id);
    return { ...spendingDistribution(book, buckets, readProcessQuery(body).years, today, body.includeDpaAllocations === true) };
  });
  routes.read('GET /api/snaptrade/activity/{id}/details', ({ user, params }) => {
    const brokerage = findTrade(context.store, user.id, params.id);
    if (!brokerage) throw new Refusal('This trade is no longer in your ledger.');
    return { brokerage };
  });
  routes.read('GET /restEasy/engine', ({ user }) => reserveEngine(readReserve(context.store, user.id)));
  routes.read('GET /api/financial/summary', ({ user }) => ({ ...financialSummary(readWealth(context, user.id)) }));
}
