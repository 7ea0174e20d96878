import { dayOf, firstDayOfMonth, formatIsoDay, type Day } from '#domain/dates';
import { BankReadError, type AccountReading } from '#server/banks/aggregator';
import { DAY_MS } from '#server/core/time';
import type { BankTransaction } from '../../bankRecord';
import type { AccountName, Happening, Random } from './life';

/** One view of a happening, as one account of the bank tells of it. */
interface Told {
  happening: Happening;
  account: AccountName;
  said: BankTransaction;
  /** From when to when the bank shows it. */
  from: number;
  until: number;
}

/**
 * A bank that does whatever banks do: gives payments new ids, books them under others, for more, or days later, shows some
 * neither as pending nor as booked for a day or two, calls the shop by another name then, tells of some twice and drops
 * either copy, withdraws what was never paid, and what was, until it brings that back, leaves out ids, and has bad days.
 */
export class RandomBank {
  private readonly told: Told[];
  /** What each id and each wording stands for. */
  private readonly meanings = new Map<string, Happening>();
  private idRound = 0;

  constructor(
    life: readonly Happening[],
    private readonly random: Random,
  ) {
    this.told = life.flatMap((happening) => happening.seenBy.flatMap((_view, index) => this.tell(happening, index)));
  }

  read(account: AccountName, since: Day, now: number): AccountReading {
    const luck = this.random();
    if (luck < 0.02) throw new BankReadError('unavailable', 'Maintenance');
    if (luck < 0.025) return { balance: null, transactions: [] };
    if (luck < 0.03) this.idRound += 1;
    const shown = this.told.filter(
      (each) => each.account === account && each.from <= now && now < each.until && each.said.bookedOn >= since,
    );
    return {
      balance: null,
      transactions: shown.map(({ said, happening }) => {
        const id = said.id === undefined ? undefined : `${said.id}/${this.idRound}`;
        const words = this.wordsOf(account, said);
        if (id) this.meanings.set(id, happening);
        // A payment may lose its id to another one.
        if (!id || !this.meanings.has(words)) this.meanings.set(words, happening);
        return { ...said, ...(id ? { id } : {}) };
      }),
    };
  }

  /** What the file of a month has, as somebody downloads it from the bank's website: each payment once. */
  readFile(account: AccountName, month: Day, now: number): { happening: Happening; said: BankTransaction }[] {
    const booked = this.told.filter(
      ({ said, from, until, ...each }) =>
        each.account === account && said.status === 'booked' && firstDayOfMonth(said.bookedOn) === month && from <= now && now < until,
    );
    return [...new Map(booked.map((each) => [each.happening, each])).values()];
  }

  /** What a record is truly about. */
  meaningOf(account: AccountName, bankId: string | null, said: Pick<BankTransaction, 'valuedOn' | 'amount' | 'counterparty'>): Happening {
    const happening = this.meanings.get(bankId ?? this.wordsOf(account, said));
    if (!happening) throw new Error(`The bank never told of ${JSON.stringify(said)}.`);
    return happening;
  }

  private wordsOf(
    account: AccountName,
    { valuedOn, amount, counterparty }: Pick<BankTransaction, 'valuedOn' | 'amount' | 'counterparty'>,
  ): string {
    return JSON.stringify([account, valuedOn, amount, counterparty]);
  }

  private tell(happening: Happening, index: number): Told[] {
    const { random } = this;
    const { account, amount, payee, reference } = happening.seenBy[index];
    // The other account hears of it some days later.
    const paidAt = Date.parse(`${formatIsoDay(happening.day)}T00:00`) + (12 + index * Math.floor(random() * 60)) * 3_600_000;
    const day = dayOf(new Date(paidAt));
    const id = `${happening.id}-${index}`;
    const said = { id, status: 'booked', bookedOn: day, valuedOn: day, amount, counterparty: payee, reference } satisfies BankTransaction;
    const one = { happening, account, from: paidAt, until: Infinity };
    if (!happening.isCard) return [{ ...one, said: random() < 0.1 && amount % 100 !== 0 ? { ...said, id: undefined } : said }];

    const bookedAt = paidAt + (1 + random() * 3) * DAY_MS;
    const pending = { ...said, status: 'pending', amount: happening.pendingAmount ?? amount } satisfies BankTransaction;
    const waiting: Told = { ...one, said: pending, until: bookedAt };
    const bookedOn = dayOf(new Date(bookedAt));
    const billed = { ...said, bookedOn, counterparty: happening.bookedAs ?? payee };
    const mistaken = { ...one, from: bookedAt, until: bookedAt + 3 * DAY_MS };
    // Some payments are taken back only after they were booked, and some amounts put right.
    if (happening.isCancelled) return random() < 0.5 ? [waiting] : [waiting, { ...mistaken, said: billed }];
    if (happening.pendingAmount === undefined && random() < 0.03) {
      const wrong = { ...billed, amount: amount - 130 };
      const right = { ...one, from: mistaken.until, said: billed };
      return [{ ...waiting, said: { ...pending, amount: wrong.amount } }, { ...mistaken, said: wrong }, right];
    }
    const isRenamed = happening.pendingAmount !== undefined || random() < 0.5;
    const bookedId = random() < 0.15 ? undefined : isRenamed ? `${id}-booked` : id;
    const booked: Told = {
      ...one,
      // For a while some are neither pending nor booked.
      from: random() < 0.1 ? bookedAt + random() * 2 * DAY_MS : bookedAt,
      said: { ...billed, valuedOn: bookedId !== undefined && random() < 0.1 ? bookedOn : day, id: bookedId },
    };
    const double: Told = { ...booked, from: bookedAt + 3 * DAY_MS, said: { ...booked.said, id: `${id}-again` } };
    const luck = random();
    const until = bookedAt + (3 + random() * 8) * DAY_MS;
    if (luck < 0.01) return [waiting, booked, double];
    if (luck < 0.02) return [waiting, { ...booked, until }, double];
    if (luck < 0.03) return [waiting, booked, { ...double, until }];
    const back = { ...booked, from: until + 7 * DAY_MS, said: luck < 0.04 ? booked.said : { ...booked.said, id: `${id}-back` } };
    return luck < 0.05 ? [waiting, { ...booked, until }, back] : [waiting, booked];
  }
}
