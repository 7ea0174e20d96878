import { isRecord } from '#domain/json';
import type { ApiReply } from '#domain/reply';
import type { ResourceVersions } from '#domain/resources';
import { settings } from '#settings';
import { EventBus } from '../eventBus';
import { bindBridge } from '../hostBridge';
import { getStored, tryStored } from '../state/storage';
import { UserState } from '../state/userState';
import { readReply } from './replyText';
import { isTourActive, isTourRequest, refuseTourWrite } from './tourGate';
import { pause } from '../motion/motion';

/** A reply with the fields of its resource, which a refusal leaves out. */
export type Answer<Fields = Record<string, unknown>> = ApiReply & Partial<Fields>;

export interface FetcherOptions extends Omit<RequestInit, 'headers' | 'body'> {
  headers?: Record<string, string>;
  body?: string;
  /** False leaves out the CSRF header, and cookies unless `credentials` says otherwise. */
  withAuth?: boolean;
  /** Sends a GET again that the server put off with status 429. */
  retryOnRateLimit?: boolean;
  /** Answers with status and ETag beside the reply. */
  responseMetadata?: boolean;
}

interface ReplyWithMetadata<Fields> {
  status: number;
  etag: string;
  /** Null when the server answered that nothing has changed (304). */
  body: Answer<Fields> | null;
}

/** What both ways to the server answer with; the browser's own `Response` is one. */
interface ServerResponse {
  ok: boolean;
  status: number;
  headers: { get(name: string): string | null };
  text(): Promise<string>;
  /** Of a long reply from the host. */
  lines?: readonly string[];
}

type Transport = Omit<FetcherOptions, 'withAuth' | 'retryOnRateLimit' | 'responseMetadata'>;

interface Exchange<Fields> {
  status: number;
  etag: string;
  text: string;
  reply: Answer<Fields> | null;
}

interface Received {
  response: ServerResponse;
  text: string;
}

const tokenHeader = 'X-CSRF-Token';
const rateLimitAttempts = 3;
const longestRateLimitWaitMs = 10_000;

/** Base of every client of the API server. Slots, queue and CSRF token belong to all of them together. */
export class ApiClient {
  static readonly maxConcurrentRequests = 6;
  static activeRequests = 0;
  static readonly requestQueue: (() => void)[] = [];
  static csrfToken = '';
  /** The tour has put versions of its own in the place of the user's; what those rise to meanwhile waits here. */
  private static versionsSinceTour: ResourceVersions = {};

  /** The start hook of services; a client is ready as soon as it is made. */
  onInit(): void {}

  /**
   * Sends one request and answers with the server's reply, refusals included.
   * Rejects only when no reply came: callers need not look at the HTTP status.
   */
  async fetcher<Fields>(url: string, options: FetcherOptions & { responseMetadata: true }): Promise<ReplyWithMetadata<Fields>>;
  async fetcher<Fields>(url: string, options?: FetcherOptions): Promise<Answer<Fields>>;
  async fetcher<Fields>(url: string, options: FetcherOptions = {}): Promise<Answer<Fields> | ReplyWithMetadata<Fields>> {
    const { status, etag, reply } = await this.exchange<Fields>(url, options);
    return options.responseMetadata ? { status, etag, body: reply } : reply!;
  }

  /** As `fetcher`, with the reply's own text for those who keep it. */
  protected async exchange<Fields>(
    url: string,
    { responseMetadata = false, retryOnRateLimit = false, ...options }: FetcherOptions = {},
  ): Promise<Exchange<Fields>> {
    const refusal = ApiClient.isStateChangingMethod(options.method) ? refuseTourWrite(options.method!, url) : null;
    if (refusal) return { status: 409, etag: '', text: JSON.stringify(refusal), reply: refusal as Answer<Fields> };

    const attempts = retryOnRateLimit && (options.method ?? 'GET').toUpperCase() === 'GET' ? rateLimitAttempts : 1;
    const isWrite = options.withAuth !== false && ApiClient.isStateChangingMethod(options.method);
    const send = async () => {
      const request = this.init(options);
      const { response, text } = await sendUntilAccepted(url, request, attempts);
      const isUnchanged = responseMetadata && response.status === 304;
      // A write that the server accepted without a word has happened all the same.
      const isSilentSuccess = isWrite && response.ok && !response.lines && text.trim() === '';
      const reply = isUnchanged ? null : takeOver(isSilentSuccess ? { success: true } : await parseReply(response.lines ?? [text]), url);
      const { status, headers } = response;
      return {
        status,
        etag: headers.get('etag') ?? '',
        text,
        reply: reply as Answer<Fields> | null,
        token: request.headers?.[tokenHeader] ?? '',
      };
    };

    const first = await send();
    if (first.status === 401 && isWrite) EventBus.emit('Session:Refused');
    const isTokenRenewed = first.status === 403 && isWrite && Boolean(first.reply?.csrfToken) && first.token !== ApiClient.csrfToken;
    // The server refuses a stale token before it does anything, and sends the new one along.
    return isTokenRenewed ? send() : first;
  }

  init({ withAuth = true, headers = {}, ...options }: FetcherOptions = {}): Transport {
    const token = withAuth && ApiClient.isStateChangingMethod(options.method) ? ApiClient.getCsrfToken() : '';
    return {
      credentials: withAuth ? 'include' : 'omit',
      ...options,
      headers: token ? { ...headers, [tokenHeader]: token } : { ...headers },
    };
  }

  /** Sends one request as it stands, through the host where it serves the address, else directly. */
  static request(url: string, options: Transport = {}): Promise<ServerResponse> {
    return ApiClient.shouldUseLumetoBridge(url) ? ApiClient.requestLumeto(url, options) : fetch(url, options);
  }

  static shouldUseLumetoBridge(url: string): boolean {
    if (!bindBridge('network', 'lumetoRequest') || !URL.canParse(url)) return false;
    const { protocol, host } = new URL(url);
    return protocol === 'https:' && host === settings.apiHost;
  }

  static async requestLumeto(url: string, options: Transport = {}): Promise<ServerResponse> {
    const send = bindBridge('network', 'lumetoRequest');
    if (!send) throw new Error('The host cannot be reached.');
    const { body, headers, method = 'GET' } = options;
    const reply = await send({ url, method, headers: ApiClient.normaliseRequestHeaders(headers), body });
    const status = Number(reply.statusCode) || 0;
    const replyHeaders: Record<string, string | undefined> = reply.headers ?? {};
    return {
      status,
      ok: status >= 200 && status <= 299,
      headers: { get: (name) => replyHeaders[name.toLowerCase()] ?? null },
      text: async () => reply.body ?? '',
      lines: reply.lines,
    };
  }

  static normaliseRequestHeaders(headers: unknown): Record<string, string> {
    if (headers instanceof Headers) return Object.fromEntries(headers);
    return isRecord(headers) ? (headers as Record<string, string>) : {};
  }

  static isStateChangingMethod(method = 'GET'): boolean {
    return ['POST', 'PUT', 'DELETE', 'PATCH'].includes(method.toUpperCase());
  }

  static getCsrfToken(): string {
    ApiClient.csrfToken ||= getStored('csrfToken')?.trim() ?? '';
    return ApiClient.csrfToken;
  }

  static storeCsrfToken(token: unknown): void {
    ApiClient.csrfToken = String(token).trim();
    if (ApiClient.csrfToken) tryStored('csrfToken', ApiClient.csrfToken);
  }

  /** Versions never go down, and nothing but a whole number becomes one. */
  static mergeResourceVersions(current: unknown, incoming: unknown): ResourceVersions {
    const merged: Record<string, unknown> = isRecord(current) ? { ...current } : {};
    for (const [name, value] of Object.entries(isRecord(incoming) ? incoming : {})) {
      const version = Number(value);
      const held = merged[name];
      if (isVersion(version) && !(isVersion(held) && held > version)) merged[name] = version;
    }
    return merged as ResourceVersions;
  }

  /** Merges versions into the user's own, which sign every cached reply, and keeps them for the next start. */
  static adoptResourceVersions(incoming: unknown): void {
    const news = ApiClient.mergeResourceVersions(ApiClient.versionsSinceTour, incoming);
    ApiClient.versionsSinceTour = isTourActive() ? news : {};
    if (isTourActive()) return;
    UserState.RESOURCE_VERSIONS = ApiClient.mergeResourceVersions(UserState.RESOURCE_VERSIONS, news);
    tryStored('dataResourceVersions', JSON.stringify(UserState.RESOURCE_VERSIONS));
  }

  static async acquireRequestSlot(): Promise<void> {
    if (ApiClient.activeRequests < ApiClient.maxConcurrentRequests) ApiClient.activeRequests += 1;
    else await new Promise<void>((resolve) => ApiClient.requestQueue.push(resolve));
  }

  /** Hands the slot straight to the oldest request that waits, so that none can overtake it. */
  static releaseRequestSlot(): void {
    const next = ApiClient.requestQueue.shift();
    if (next) next();
    else ApiClient.activeRequests = Math.max(0, ApiClient.activeRequests - 1);
  }
}

function isVersion(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

async function sendUntilAccepted(url: string, options: Transport, attempts: number): Promise<Received> {
  let waited = 0;
  for (let attempt = 0; ; attempt += 1) {
    const received = await receive(url, options);
    if (received.response.status !== 429 || attempt === attempts - 1) return received;
    const wait = Math.max(1000 * 2 ** attempt, readRetryAfter(received.response.headers.get('retry-after')));
    if (waited + wait > longestRateLimitWaitMs) return received;
    await pause(wait);
    waited += wait;
  }
}

async function receive(url: string, options: Transport): Promise<Received> {
  await ApiClient.acquireRequestSlot();
  try {
    const response = await ApiClient.request(url, options);
    return { response, text: response.status === 304 ? '' : await response.text() };
  } finally {
    ApiClient.releaseRequestSlot();
  }
}

/** Milliseconds that the server asks to wait, given in seconds or as a date. */
function readRetryAfter(header: string | null): number {
  const text = header?.trim() ?? '';
  if (/^\d+$/.test(text)) return Number(text) * 1000;
  return Math.max(0, Date.parse(text) - Date.now() || 0);
}

async function parseReply(lines: readonly string[]): Promise<unknown> {
  try {
    return await readReply(lines);
  } catch {
    return { success: false, message: 'Invalid server response' };
  }
}

/** Keeps what every reply may bring for the whole page: resource versions and a new CSRF token. */
function takeOver(reply: unknown, url: string): unknown {
  if (!isRecord(reply)) return reply;
  if ('resourceVersions' in reply && !isTourRequest(url)) ApiClient.adoptResourceVersions(reply.resourceVersions);
  if (reply.csrfToken) ApiClient.storeCsrfToken(reply.csrfToken);
  return reply;
}
