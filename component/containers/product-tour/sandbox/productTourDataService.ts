import { LumetoService } from '#core/service/lumetoService';
import type { TourOperation, TourSnapshot } from '#domain/productTour';
import type { ApiReply } from '#domain/reply';

const longestFreshMs = 10 * 60_000;
const mostRemembered = 16;

/** Asks the server about the demo household. */
export class ProductTourDataService {
  readonly #service = new LumetoService();
  #snapshot: TourSnapshot | null = null;
  #request: Promise<TourSnapshot> | null = null;
  #expiresAt = 0;
  /** What was asked of this snapshot, the oldest first. */
  readonly #answers = new Map<string, Promise<ApiReply>>();

  /** The household as it is today. Rejects when the server has none. */
  async getBootstrap(): Promise<TourSnapshot> {
    if (this.#snapshot && Date.now() < this.#expiresAt) return this.#snapshot;
    this.#request ??= this.#load().finally(() => (this.#request = null));
    return this.#request;
  }

  /** Ahead of a tour that is likely to come. Never fails. */
  async prefetch(): Promise<void> {
    await this.getBootstrap().catch(() => {});
  }

  /** Rejects when there is no answer; the next question tries again. */
  async query<Reply extends ApiReply>({ id }: TourSnapshot, operation: TourOperation, parameters: object): Promise<Reply> {
    const key = JSON.stringify([id, operation, parameters]);
    let answer = this.#answers.get(key);
    if (!answer) {
      answer = this.#ask(id, operation, parameters);
      this.#answers.set(key, answer);
      answer.catch(() => this.#answers.get(key) === answer && this.#answers.delete(key));
      for (const oldest of [...this.#answers.keys()].slice(0, -mostRemembered)) this.#answers.delete(oldest);
    }
    return structuredClone(await answer) as Reply;
  }

  async #load(): Promise<TourSnapshot> {
    const { success, tour } = await this.#service.ask('GET /api/product-tour');
    if (!success || !tour?.id || !tour.state || !tour.selection || tour.initial?.transactions?.success !== true)
      throw new Error('Unable to load the product tour. Please try again.');
    this.#expiresAt = Math.min(Date.now() + longestFreshMs, Number(tour.expiresAt) || Infinity);
    this.#answers.clear();
    return (this.#snapshot = tour);
  }

  async #ask(snapshotId: string, operation: TourOperation, parameters: object): Promise<ApiReply> {
    const reply = await this.#service.ask('POST /api/product-tour/query', { body: { snapshotId, operation, parameters } });
    if (!reply.success || reply.result?.success !== true)
      throw new Error(reply.message ?? reply.result?.message ?? 'Unable to load tour data.');
    return reply.result;
  }
}
