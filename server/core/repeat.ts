import type { FastifyInstance } from 'fastify';

/** Work that comes round by itself until the server closes. One round at a time; one that fails is reported, and the next tries again. */
export function repeat(server: FastifyInstance, everyMs: number, work: () => void | Promise<void>): void {
  let isRunning = false;
  const timer = setInterval(async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      await work();
    } catch (error) {
      console.error('Work in the background failed; it is tried again:', error);
    } finally {
      isRunning = false;
    }
  }, everyMs);
  timer.unref();
  server.addHook('onClose', async () => clearInterval(timer));
}
