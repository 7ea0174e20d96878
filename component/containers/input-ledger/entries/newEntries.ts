import { changeLedger, type LedgerChange } from '#core/ledger/changeLedger';
import type { LedgerListName } from '#core/ledger/ledgerLists';
import { pause } from '#core/motion/motion';
import type { ReplyTo } from '#core/service/contractClient';
import type { LumetoService } from '#core/service/lumetoService';
import type { BodyOf } from '#domain/api/contract';
import type { ApiReply } from '#domain/reply';

type Kind = 'spending' | 'income' | 'credit' | 'restEasy' | 'loan/repayments';
type Reply<Of extends Kind> = ReplyTo<`POST /insert/${Of}`>;
type Body<Of extends Kind> = Omit<BodyOf<`POST /insert/${Of}`>, 'entryKey'>;
type Change<Of extends Kind, Name extends LedgerListName> = Omit<LedgerChange<Name, Reply<Of>>, 'send'>;

const pauseMs = 1000;
/** The change itself gives up a little later. */
const patienceMs = 10_000;
/** What is the same after that is another payment, such as the day's second coffee. */
const sameEntryMs = 300_000;

/** Stores what a person typed, each entry once, however often it has to be sent. */
export class NewEntries {
  /** Keys of entries whose answer never came, by what was typed: added again, they are the same payment. */
  readonly #unanswered = new Map<string, { entryKey: string; since: number }>();

  constructor(private readonly lumetoService: LumetoService) {}

  async add<Of extends Kind, Name extends LedgerListName = 'transactions'>(
    kind: Of,
    body: Body<Of>,
    change: Change<Of, Name>,
  ): Promise<ApiReply> {
    const content = JSON.stringify([kind, body]);
    const before = this.#unanswered.get(content);
    this.#unanswered.delete(content);
    const isSame = before !== undefined && performance.now() - before.since < sameEntryMs;
    const entryKey = isSame ? before.entryKey : crypto.randomUUID();
    let isAnswered = false;
    const send = async (): Promise<Reply<Of>> => {
      const reply = await untilAnswered(() =>
        this.lumetoService.insert({ ...body, entryKey } as BodyOf<`POST /insert/${Of}`> & object, kind),
      );
      isAnswered = true;
      return reply;
    };
    const reply = await changeLedger<Reply<Of>, Name>({ ...change, send });
    if (!isAnswered) this.#unanswered.set(content, { entryKey, since: performance.now() });
    return reply;
  }
}

/** A lost connection says nothing of what the server did: only asking again does. */
async function untilAnswered<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const start = performance.now();
  for (;;) {
    try {
      return await ask();
    } catch (failure) {
      if (performance.now() - start > patienceMs) throw failure;
      await pause(pauseMs);
    }
  }
}
