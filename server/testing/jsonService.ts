import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';

/** Null leaves the line dead. */
export type Answer = [status: number, body: object] | null;

/** Stands in for a service on the internet: what is asked at its address is answered here. */
export async function playService(
  origin: string,
  answer: (request: IncomingMessage, body: Record<string, unknown>) => Answer,
): Promise<void> {
  const server = createServer(async (request, reply) => {
    const told = answer(request, await readBody(request));
    if (!told) return void request.socket.destroy();
    const [status, body] = told;
    reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
  });
  await leadHere(server, origin);
}

/** Leads everything that is asked at these addresses to this server. */
export async function leadHere(server: Server, ...origins: string[]): Promise<void> {
  await new Promise<void>((resolve) => void server.listen(0, 'localhost', resolve));
  const here = `http://localhost:${(server.address() as AddressInfo).port}`;
  const { fetch } = globalThis;
  globalThis.fetch = (url, options) => {
    const origin = origins.find((each) => String(url).startsWith(each));
    return fetch(origin ? String(url).replace(origin, here) : url, options);
  };
  onTestFinished(() => {
    globalThis.fetch = fetch;
    server.close();
    server.closeAllConnections();
  });
}

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  let text = '';
  for await (const part of request) text += part;
  return text ? JSON.parse(text) : {};
}
