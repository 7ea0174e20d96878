import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { apiOrigin, settings } from '#settings';

/** Pages whose address is the proof, and the pictures on them. */
const pages = /^\/(?:ais|brokerages|consent|gc-prd-institution_icons-production|sandbox)\//;

/**
 * A second way to the pages that people open in browsers of their own: those know neither this server's name nor its
 * certificate. It leads nowhere else, and from no other computer.
 */
export class PlainDoor {
  private opened: Promise<Server> | null = null;

  constructor(private readonly server: FastifyInstance) {
    server.addHook('onClose', async () => (await this.opened)?.close());
  }

  /** The address under which any browser finds the same page; of another server's page its own. */
  async addressFor(address: string): Promise<string> {
    const isOwn = address.startsWith(`${apiOrigin}/`) && settings.apiHost.endsWith('.localhost');
    if (!isOwn) return address;
    try {
      const { port } = (await (this.opened ??= this.open())).address() as AddressInfo;
      return `http://localhost:${port}${address.slice(apiOrigin.length)}`;
    } catch (error) {
      this.opened = null;
      console.error('Other browsers cannot be let in:', error);
      return address;
    }
  }

  private open(): Promise<Server> {
    const door = createServer((request, reply) => {
      const { port } = door.address() as AddressInfo;
      const isOurs = request.headers.host === `localhost:${port}` && pages.test(request.url ?? '');
      if (isOurs) this.server.routing(request, reply);
      else reply.writeHead(404).end();
    });
    return new Promise((resolve, reject) => {
      door.once('error', reject);
      door.listen(0, 'localhost', () => resolve(door));
    });
  }
}
