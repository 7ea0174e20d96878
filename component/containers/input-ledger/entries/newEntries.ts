import { changeLedger, type LedgerChange } from '#core/ledger/changeLedger';
import type { LedgerListName } from '#core/ledger/ledgerLists';
import { pause } from '#core/motion/motion';
import type { ReplyTo } from '#core/service/contractClient';
import type { OrLost } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import type { BodyOf } from '#domain/api/contract';
import type { ApiReply } from '#domain/reply';
import { SentEntries } from './sentEntries';

type Kind = 'spending' | 'income' | 'credit' | 'restEasy' | 'loan/repayments';
type Reply<Of extends Kind> = ReplyTo<`POST /insert/${Of}`>;
type Body<Of extends Kind> = Omit<BodyOf<`POST /insert/${Of}`>, 'entryKey' | 'waitedMs'>;
type Change<Of extends Kind, Name extends LedgerListName> = Omit<LedgerChange<Name, Reply<Of>>, 'send' | 'warn'> & {
  /** Whoever has heard that no answer came also hears of a success. */
  warn: (reply: OrLost<ApiReply>) => void;
};

/** What is known of a new entry: where no answer came, `late` brings the one that comes in the end. */
export type Sent = OrLost<ApiReply> & { late?: Promise<ApiReply> };

/** Those that an older version has left don't say when they were typed. */
type SentEntry<Of extends Kind> = [kind: Of, body: Body<Of>, typedAt: number];

const pauseMs = 1000;

/** What says which entry it is. */
interface KeptBody {
  name?: string;
  card?: string;
  amount: number;
  date: string;
}

/** Stores what a person typed, each entry once: it is sent until the server has answered, at the next start too. */
export class NewEntries {
  /** The keys of those whose answer the person no longer waits for, by their content: added again, they are the same payment. */
  readonly #unanswered = new Map<string, string>();

  constructor(private readonly lumetoService: LumetoService) {}

  add<Of extends Kind, Name extends LedgerListName = 'transactions'>(kind: Of, body: Body<Of>, change: Change<Of, Name>): Promise<Sent> {
    const entryKey = this.#unanswered.get(JSON.stringify([kind, body])) ?? crypto.randomUUID();
    return this.#send(entryKey, [kind, body, Date.now()], change);
  }

  /** Nobody has heard what became of the entries that were on their way when the page ended. */
  goOn(changeFor: (body: KeptBody) => Change<Kind, 'transactions'>): void {
    for (const [entryKey, content] of Object.entries(SentEntries.read())) {
      const entry = JSON.parse(content) as SentEntry<Kind>;
      void this.#send(entryKey, entry, changeFor(entry[1] as KeptBody));
    }
  }

  async #send<Of extends Kind, Name extends LedgerListName>(
    entryKey: string,
    entry: SentEntry<Of>,
    change: Change<Of, Name>,
  ): Promise<Sent> {
    SentEntries.note(entryKey, JSON.stringify(entry));
    const [kind, body, typedAt] = entry;
    const content = JSON.stringify([kind, body]);
    const answer = untilAnswered(() => {
      const request = { ...body, entryKey, waitedMs: Date.now() - typedAt } as BodyOf<`POST /insert/${Of}`> & object;
      return this.lumetoService.insert(request, kind) as Promise<Reply<Of>>;
    });
    void answer.then(() => SentEntries.forget(entryKey));
    const reply: OrLost<ApiReply> = await changeLedger<Reply<Of>, Name>({ ...change, send: () => answer });
    if (!reply.isLost) return reply;
    this.#unanswered.set(content, entryKey);
    const late = answer.then((known) => {
      this.#unanswered.delete(content);
      change.warn(known);
      return known;
    });
    return { ...reply, late };
  }
}

/** A lost connection says nothing of what the server did: only asking again does. Nor does an ended session: the user signs in again. */
async function untilAnswered<Answer extends ApiReply>(ask: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    const answer = await ask().catch(() => null);
    if (answer && answer.message !== 'Unauthorized') return answer;
    // A tour refuses whatever is sent.
    do await pause(pauseMs);
    while (isTourActive());
  }
}
