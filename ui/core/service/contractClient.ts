import { contract, type AnswerOf, type BodyOf, type RouteName } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { addressOf, type Given, type Part, type Place } from './address';
import { ApiClient, type Answer, type FetcherOptions } from './apiClient';
import { cacheReply, readCachedReply, resolveCacheVersionSignature } from './serviceCache';
import type { TourRoute } from './tourReads';
import type { WholeSaveRoute } from './wholeSaves';

interface Manner extends Pick<FetcherOptions, 'cache' | 'credentials' | 'headers' | 'retryOnRateLimit' | 'signal' | 'withAuth'> {
  /** Asks the server though a kept reply would still do. */
  isLive?: boolean;
  /** Tells the kept replies of one route apart. Without it, what was asked does. */
  keptFor?: string;
}

/** What the product tour answers itself and what is saved whole go through operations of `LumetoService` alone. */
type Askable = Exclude<RouteName, TourRoute | WholeSaveRoute>;

/** All that a request may say: ids and parameters of its address, its body, and how it is sent. */
export type Request<Name extends RouteName> = Name extends RouteName ? Place<Name> & Part<'body', BodyOf<Name>> & Manner : never;

export type ReplyTo<Name extends RouteName> = Answer<AnswerOf<Name>>;

const contentType = { 'Content-Type': 'application/json' };

/** Asks the server for what the contract has. */
export class ContractClient extends ApiClient {
  /** Answers with the server's reply, or with a kept one while the resources that sign it stand still. */
  ask<Name extends Askable>(name: Name, ...given: Given<Request<Name>>): Promise<ReplyTo<Name>> {
    return this.send(name, ...given);
  }

  protected async send<Name extends RouteName>(name: Name, ...[given]: Given<Request<Name>>): Promise<ReplyTo<Name>> {
    const { params, query, body, isLive, keptFor, headers, ...manner } = (given ?? {}) as Manner &
      Record<'params' | 'query' | 'body', unknown>;
    const url = addressOf(name, ...([{ params, query }] as Given<Place<Name>>));
    const options = { ...manner, method: name.split(' ', 1)[0], headers: { ...contentType, ...headers }, body: JSON.stringify(body) };
    const { signedBy, keptAs }: Route = contract[name];
    if (!signedBy) return this.fetcher(url, options);

    const asked = keptFor ?? (body || query ? JSON.stringify([query, body]) : '');
    const key = asked ? `${keptAs}.${asked}` : keptAs;
    // It dates from before the request, so a reply that raises a version itself is asked for again.
    const signature = resolveCacheVersionSignature(signedBy);
    const kept = isLive ? null : readCachedReply(key, signature);
    if (kept) return kept as ReplyTo<Name>;
    const { reply, text } = await this.exchange<AnswerOf<Name>>(url, options);
    if (reply?.success === true) cacheReply(key, signature, text);
    return reply!;
  }
}
