import { createHmac } from 'node:crypto';
import { createServer } from 'node:http';
import type { ToldAccount, ToldBalance, ToldPosition } from '#server/brokerage/snapTrade/accounts';
import type { SnapTradeKeys } from '#server/brokerage/snapTrade/client';
import type { ToldActivity } from '#server/brokerage/snapTrade/history';
import { leadHere } from './jsonService';

interface StoodInAccount extends ToldAccount {
  balances: ToldBalance[];
  positions: ToldPosition[];
  activities: ToldActivity[];
}

/** What the service knows; tests change it. */
export interface StandIn {
  keys: SnapTradeKeys;
  connections: { id: string; disabled: boolean; brokerage: { slug: string; name: string }; accounts: StoodInAccount[] }[];
  /** What each portal was opened with, the latest last. */
  portals: Record<string, string>[];
  requests: string[];
  isDown: boolean;
  /** What a euro buys; null while nobody tells. */
  rates: { USD: string; GBP: string } | null;
  /** Doesn't lead back to this computer. */
  refusesRedirects: boolean;
}

/** Answers as the service does, and only to who signs with the right key. */
export async function playSnapTrade(): Promise<StandIn> {
  const keys = { clientId: 'ADA-CLIENT', consumerKey: 'ada-consumer-key' };
  const rates = { USD: '1.0', GBP: '0.80' };
  const world: StandIn = { keys, connections: [], portals: [], requests: [], isDown: false, rates, refusesRedirects: false };
  const server = createServer(async (request, reply) => {
    const [path, query = ''] = request.url!.split('?');
    const body = (await request.toArray()).join('');
    const send = (status: number, value: unknown) =>
      reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));
    if (world.isDown || (path?.endsWith('.xml') && !world.rates)) return request.socket.destroy();
    if (path?.endsWith('.xml'))
      return reply.end(
        Object.entries(world.rates!)
          .map(([code, units]) => `<Cube currency='${code}' rate='${units}'/>`)
          .join(''),
      );
    const signed = `{"content":${body || 'null'},"path":"${path}","query":"${query}"}`;
    if (request.headers.signature !== createHmac('sha256', keys.consumerKey).update(signed).digest('base64'))
      return send(401, { detail: 'Unable to verify signature sent', status_code: 401, code: '1076' });
    world.requests.push(`${request.method} ${path}`);
    const [, kind, id, part] = path.split('/');
    const connection = world.connections.find((each) => each.id === id);
    const account = world.connections.flatMap(({ accounts }) => accounts).find((each) => each.id === id);
    if (path === '/snapTrade/partners')
      return send(200, { allowed_brokerages: ['QUESTRADE', 'SANDBOX'].map((slug) => ({ slug, name: slug, display_name: 'Questrade' })) });
    if (path === '/snapTrade/login') {
      const asked = JSON.parse(body) as Record<string, string>;
      if (world.refusesRedirects && asked.customRedirect) return send(400, { detail: 'Invalid redirect', status_code: 400, code: '1000' });
      world.portals.push(asked);
      return send(200, { redirectURI: 'https://app.snaptrade.com/snapTrade/redeemToken?token=t', sessionId: 's' });
    }
    if (path === '/authorizations') return send(200, world.connections);
    if (kind === 'authorizations' && connection) return send(200, connection.accounts);
    if (kind === 'connection' && connection) {
      world.connections = world.connections.filter((each) => each !== connection);
      return send(200, { detail: 'queued' });
    }
    if (part === 'balances' && account) return send(200, account.balances);
    if (part === 'positions' && account) return send(200, { results: account.positions });
    if (part === 'activities' && account) {
      const offset = Number(new URLSearchParams(query).get('offset'));
      // Two a page are enough to need several.
      return send(200, { data: account.activities.slice(offset, offset + 2), pagination: { total: account.activities.length } });
    }
    return send(404, { detail: 'Not found', status_code: 404, code: '0000' });
  });
  await leadHere(server, 'https://api.snaptrade.com', 'https://www.ecb.europa.eu');
  return world;
}

export function position(
  symbol: string,
  kind: string,
  currency: string,
  [units, price, cost]: [string, string, string | null],
  more = {},
): ToldPosition {
  const instrument = { kind, id: `id of ${symbol}`, symbol, raw_symbol: symbol, exchange: 'XNAS', ...more };
  return { instrument, units, price, cost_basis: cost, currency };
}

export function told(id: string, type: string, day: string, amount: number | null, more: Partial<ToldActivity> = {}): ToldActivity {
  return { id, type, trade_date: `${day}T00:00:00Z`, amount, currency: { code: 'GBP' }, ...more };
}
