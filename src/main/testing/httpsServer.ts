import type { RequestListener } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { createKeyPair } from '../apiServer/certificate.ts';
import type { LocateServer } from '../ipc/fragments/transport.ts';

export interface TestServer {
  /** Leads to this server for every host name. */
  locateServer: LocateServer;
  close(): Promise<void>;
}

/** A server on a free port of this computer, with a certificate of its own for the host name. */
export async function startHttpsServer(hostname: string, listener: RequestListener): Promise<TestServer> {
  const { key, certificate } = await createKeyPair([hostname]);
  const server = https.createServer({ key, cert: certificate }, listener);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    locateServer: () => ({ address: '127.0.0.1', port, certificate }),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
