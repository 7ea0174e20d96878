import { isRecord, parseJson } from '#domain/json';
import { bindBridge } from '../hostBridge';
import { addressOf } from '../service/address';
import { ApiClient } from '../service/apiClient';

const QEM_TOKEN_MARGIN_MS = 30_000;
const DIRECT_TIMEOUT_MS = 5000;

export interface SendOptions {
  /** The request may outlive the page. */
  keepalive?: boolean;
}

interface Token {
  text: string;
  expiresAt: number;
}

const noToken: Token = { text: '', expiresAt: 0 };

/** Delivers batches with a short-lived token, which it renews as needed. */
export class QemTransport {
  /** The way through the host is cut while a page goes away, so its last words go straight to the server. */
  isPageLeaving = false;
  #token = noToken;
  #tokenRequest: Promise<Token> | null = null;

  constructor(private readonly endpoint: string) {}

  async send(body: string, options: SendOptions = {}): Promise<void> {
    const token = await this.getToken();
    if (!token) throw new Error('QEM token is unavailable');
    let status = await this.sendRequest(body, token, options);
    if (status === 401) {
      this.clearToken();
      const renewed = await this.getToken(true);
      if (!renewed) throw new Error('QEM token refresh failed');
      status = await this.sendRequest(body, renewed, options);
    }
    if (status < 200 || status > 299) throw new Error('QEM delivery failed');
  }

  async getToken(force = false): Promise<string> {
    if (!force && Date.now() + QEM_TOKEN_MARGIN_MS < this.#token.expiresAt) return this.#token.text;
    const request = (this.#tokenRequest ??= this.issueToken());
    const token = await request;
    if (request === this.#tokenRequest) {
      this.#token = token;
      this.#tokenRequest = null;
    }
    return token.text;
  }

  /** A token still on its way belongs to the user before, so it isn't kept either. */
  clearToken(): void {
    this.#token = noToken;
    this.#tokenRequest = null;
  }

  private async issueToken(): Promise<Token> {
    const csrfToken = ApiClient.getCsrfToken();
    if (!csrfToken) return noToken;
    try {
      const response = await ApiClient.request(addressOf('POST /qem/ingestion-token'), {
        method: 'POST',
        body: '{}',
        credentials: 'include',
        headers: { 'Content-Type': 'application/json', 'X-CSRF-Token': csrfToken },
      });
      const reply = response.ok ? parseJson(await response.text()) : null;
      const { token, expiresIn } = isRecord(reply) ? reply : {};
      const text = typeof token === 'string' ? token.trim() : '';
      const lifetime = typeof expiresIn === 'number' && Number.isFinite(expiresIn) ? expiresIn * 1000 : 0;
      return text && lifetime > 0 ? { text, expiresAt: Date.now() + lifetime } : noToken;
    } catch {
      return noToken;
    }
  }

  /** Answers with the status. */
  private async sendRequest(body: string, token: string, { keepalive = false }: SendOptions): Promise<number> {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' };
    const relay = this.isPageLeaving ? undefined : bindBridge('network', 'qemRequest');
    if (relay) return (await relay({ body, headers, method: 'POST', url: this.endpoint })).statusCode;
    const signal = AbortSignal.timeout(DIRECT_TIMEOUT_MS);
    return (await fetch(this.endpoint, { method: 'POST', body, headers, keepalive, signal, credentials: 'omit' })).status;
  }
}
