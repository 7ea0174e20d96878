import { isPageUrl, pageOrigin, toHostUrl } from '../../address.ts';
import type { SchemeReply, SchemeRequest } from '../../types.ts';
import type { Browser } from '../browser/browser.ts';
import type { Page } from './page.ts';

type SchemeHandler = (request: SchemeRequest) => Promise<SchemeReply>;

interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  redirectedRequestId?: string;
  request: { url: string; urlFragment?: string; headers: Record<string, string> };
}

/** Sees every request for a document, and every request for the application's own files, before it is made. */
export class RequestGate {
  constructor(
    private readonly browser: Browser,
    private readonly findPage: (frameId: string) => Page | undefined,
    private readonly serve: SchemeHandler,
  ) {
    browser.on('request-paused', (request) => void this.decide(request as unknown as PausedRequest));
    const patterns = [{ urlPattern: `${pageOrigin}/*` }, { urlPattern: '*', resourceType: 'Document' }];
    browser.order('Fetch.enable', { patterns });
  }

  private async decide(paused: PausedRequest): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused;
    try {
      if (!this.isAdmitted(paused)) {
        await this.browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
        return;
      }
      // A page that is busy, or has only just begun, takes its scripts late: a document that came sooner would have no bridge.
      if (resourceType === 'Document') await this.findPage(frameId)?.prepared;
      if (!isPageUrl(request.url)) await this.browser.send('Fetch.continueRequest', { requestId });
      else await this.answer(requestId, request, this.findPage(frameId)?.takeReply(request.url, frameId));
    } catch {
      // The page has gone, or moved on, while its request was looked at.
    }
  }

  private isAdmitted({ resourceType, frameId, redirectedRequestId, request }: PausedRequest): boolean {
    if (resourceType !== 'Document') return true;
    const page = this.findPage(frameId);
    return (
      page?.admits({ frameId, url: request.url + (request.urlFragment ?? ''), isRedirect: redirectedRequestId !== undefined }) ?? false
    );
  }

  private async answer(requestId: string, { url, headers }: PausedRequest['request'], waiting?: SchemeReply | null): Promise<void> {
    const readFile = () =>
      this.serve({ url: toHostUrl(url), headers: lowerCaseNames(headers) }).catch((error: Error) => {
        console.error('A file of the page could not be read:', error.message);
        return null;
      });
    const reply = waiting ?? (await readFile());
    if (!reply) {
      await this.browser.send('Fetch.failRequest', { requestId, errorReason: 'Failed' });
      return;
    }
    await this.browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: reply.status,
      responseHeaders: Object.entries(reply.headers).map(([name, value]) => ({ name, value })),
      body: reply.body.toString('base64'),
    });
  }
}

function lowerCaseNames(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}
