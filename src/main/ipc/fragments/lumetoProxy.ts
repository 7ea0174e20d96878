import { isDocumentationPath, SIGN_IN_PATH, SIGN_OUT_PATH } from '#bridge/checks/lumetoPaths';
import { LUMETO_HOST, validateLumetoOptions } from '#bridge/checks/lumetoRequest';
import type { LumetoProxyReply, LumetoTrustState } from '#bridge/records';
import { appOrigin } from '#settings';
import type { ApiCookies } from './apiCookies.ts';
import type { HttpsTransport } from './transport.ts';

const LUMETO_TRUST_URL = `https://${LUMETO_HOST}${SIGN_IN_PATH}`;
/** Whoever signs out doesn't need the server's answer, and shouldn't wait long for it. */
const SIGN_OUT_TIMEOUT_MS = 5000;

/** Carries the page's requests to the API server, with cookies that the page never sees. */
export class LumetoProxy {
  private signOuts = 0;

  constructor(
    private readonly transport: Pick<HttpsTransport, 'requestHttps'>,
    private readonly cookies: ApiCookies,
  ) {}

  async requestLumeto(options: unknown = {}): Promise<LumetoProxyReply> {
    const { body, headers, method, path, pathname, url } = validateLumetoOptions(options);
    const usesCookies = !isDocumentationPath(pathname);
    const signOutsBefore = this.signOuts;
    const cookie = usesCookies ? await this.cookies.getLumetoCookieHeader(url) : '';

    const isSignOut = pathname === SIGN_OUT_PATH;
    const answer = this.transport.requestHttps({
      hostname: LUMETO_HOST,
      method,
      path,
      headers: {
        Accept: 'application/json',
        'Accept-Encoding': 'gzip, deflate, br',
        Origin: appOrigin,
        ...headers,
        ...(body ? { 'Content-Length': String(Buffer.byteLength(body)) } : {}),
        ...(cookie ? { Cookie: cookie } : {}),
      },
      body,
      ...(isSignOut ? { timeout: SIGN_OUT_TIMEOUT_MS } : {}),
    });
    const reply = await (isSignOut ? answer.finally(() => this.forgetUser()) : answer);

    // A reply that was under way while the user signed out would bring the old session back.
    if (usesCookies && this.signOuts === signOutsBefore) await this.cookies.storeResponseCookies(reply.headers, url);

    return {
      body: reply.body,
      statusCode: reply.statusCode,
      statusMessage: reply.statusMessage,
      headers: { etag: reply.headers.etag ?? '', 'retry-after': reply.headers['retry-after'] ?? '' },
    };
  }

  /** Also without the server's word: what stays in the jar would sign the user in again. */
  private async forgetUser(): Promise<void> {
    this.signOuts += 1;
    await this.cookies.remove(LUMETO_TRUST_URL, ['lumeto_auth', 'lumeto_trust_token', 'lumeto_trust_user']);
  }

  async getLumetoTrustState(): Promise<LumetoTrustState> {
    const names = await this.cookies.names(LUMETO_TRUST_URL);
    return {
      hasAuth: names.has('lumeto_auth'),
      hasTrustToken: names.has('lumeto_trust_token'),
      hasTrustUser: names.has('lumeto_trust_user'),
    };
  }
}
