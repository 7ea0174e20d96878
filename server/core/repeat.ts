import type { FastifyInstance } from 'fastify';

/** Work that comes round by itself until the server closes. One round at a time; one that fails is reported, and the next tries again. */
export function repeat(server: FastifyInstance, everyMs: number, work: () => void | Promise<void>, firstMs = everyMs): void {
  let isRunning = false;
  const round = async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      await work();
    } catch (error) {
      console.error('Work in the background failed; it is tried again:', error);
    } finally {
      isRunning = false;
    }
  };
  const timers = [setInterval(round, everyMs), ...(firstMs < everyMs ? [setTimeout(round, firstMs)] : [])];
  for (const timer of timers) timer.unref();
  server.addHook('onClose', async () => timers.forEach(clearTimeout));
}
