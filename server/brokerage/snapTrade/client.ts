import { createHmac } from 'node:crypto';
import { isNamed } from '#server/consent/realServices';
import { Refusal } from '#server/core/refusal';

/** Of a personal account at SnapTrade: they stand for their owner, so that there are no users to tell apart. */
export interface SnapTradeKeys {
  clientId: string;
  consumerKey: string;
}

/** First the client's id, then its key. On lines of their own what they are called may stand before them. */
export function findKeys(text: string): SnapTradeKeys | null {
  const words = text.trim().split(/\s+/);
  const [clientId, consumerKey] =
    words.length > 2
      ? text
          .trim()
          .split(/\s*\n\s*/)
          .map((line) => line.split(/\s+/).at(-1))
      : words;
  return clientId && consumerKey ? { clientId, consumerKey } : null;
}

export const brokerageKeyPlace = {
  variable: 'LUMETO_BROKERAGE_KEYS',
  chooseFile: (names: readonly string[]) => names.find((name) => isNamed(name, 'brokerage-keys')),
  find: findKeys,
};

/** Fit for the user. */
export class SnapTradeRefusal extends Refusal {
  /** Without one the service couldn't be reached. */
  constructor(readonly status: number) {
    super(explain(status));
  }

  /** Whoever has withdrawn the keys has ended all access. */
  get isAboutKeys(): boolean {
    return this.status === 401 || this.status === 403;
  }
}

const ADDRESS = 'https://api.snaptrade.com';
/** Whoever waits for a portal gives up after 15 seconds. */
const PATIENCE_MS = 12_000;

/** Signed requests. What they fail with names neither keys nor addresses. */
export class SnapTradeClient {
  constructor(
    private readonly keys: SnapTradeKeys,
    private readonly now: () => Date,
  ) {}

  /** What isn't there may be on its way in, or out: that is no empty answer. */
  async get<Reply>(path: string, query: Record<string, string> = {}): Promise<Reply> {
    const reply = await this.send<Reply>('GET', path, query);
    if (reply === null) throw new Refusal('SnapTrade is just changing this connection. Try again in a minute.');
    return reply;
  }

  post<Reply>(path: string, body: Record<string, string | boolean>): Promise<Reply | null> {
    // Signed with its fields in the order of the alphabet, and sent as it was signed.
    return this.send('POST', path, {}, JSON.stringify(body, Object.keys(body).sort()));
  }

  /** What is gone already is fine. False for keys that aren't accepted. */
  delete(path: string): Promise<boolean> {
    return this.send('DELETE', path, {}).then(
      () => true,
      (error: unknown) => {
        if (error instanceof SnapTradeRefusal && error.isAboutKeys) return false;
        throw error;
      },
    );
  }

  /** Null for what isn't there. */
  private async send<Reply>(method: string, path: string, query: Record<string, string>, body?: string): Promise<Reply | null> {
    const { clientId, consumerKey } = this.keys;
    const timestamp = String(Math.floor(this.now().getTime() / 1000));
    const search = new URLSearchParams({ ...query, clientId, timestamp }).toString();
    const signed = `{"content":${body ?? 'null'},"path":${JSON.stringify(path)},"query":${JSON.stringify(search)}}`;
    const signature = createHmac('sha256', consumerKey).update(signed).digest('base64');
    let status = 0;
    try {
      const reply = await fetch(`${ADDRESS}${path}?${search}`, {
        method,
        headers: { signature, 'content-type': 'application/json' },
        body,
        redirect: 'error',
        signal: AbortSignal.timeout(PATIENCE_MS),
      });
      ({ status } = reply);
      if (reply.ok) return (await reply.json()) as Reply;
    } catch {
      // What it says could hold the address, and with it the keys' owner.
      status = 0;
    }
    if (status === 404) return null;
    throw new SnapTradeRefusal(status);
  }
}

function explain(status: number): string {
  if (status === 401 || status === 403)
    return 'SnapTrade doesn’t accept the keys that Lumeto was started with. Check them, and the clock of this computer.';
  if (status === 429) return 'SnapTrade has been asked too often. Try again in a minute.';
  if (status === 0 || status >= 500) return 'SnapTrade, which reads brokerages for Lumeto, can’t be reached. Try again later.';
  return `SnapTrade has refused this (${status}). Try again later.`;
}
