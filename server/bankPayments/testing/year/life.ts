import { addDays, dateOf, isWeekend, type Day } from '#domain/dates';
import type { LedgerKind } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';

export type AccountName = 'current' | 'savings' | 'credit';

/** Something that truly happens with somebody's money. */
export interface Happening {
  id: number;
  day: Day;
  /** How the accounts see it; the first one pays. */
  seenBy: { account: AccountName; amount: Pence; payee: string; reference: string }[];
  /** The ledger row that it should become; null where nothing is spent or earned. */
  row: { ledger: LedgerKind; card: string; pence: Pence; category: string; name: string } | null;
  /** Card payments are pending at first; the final amount may differ. */
  isCard?: boolean;
  pendingAmount?: Pence;
  /** Some shops have another name once they are booked. */
  bookedAs?: string;
  /** An authorisation that never becomes a payment. */
  isCancelled?: boolean;
  refundOf?: Happening;
  brokerage?: true;
  loan?: true;
}

export type Random = () => number;

/** The same numbers for the same seed. */
export function randomFrom(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
}

const shops = [
  ['TESCO STORES 3124', 'Groceries'],
  ['PRET A MANGER', 'Coffee & Snacks'],
  ['CORNER BAKERY', 'Coffee & Snacks'],
  ['HARBOUR HOTEL', 'Travel'],
  ['SMITHS REPAIRS', 'Repairs'],
  ['BOOTS 1022', 'Health & Beauty'],
  ['ZAFFERANO RISTORANTE', 'Eating Out'],
  ['IKEA LIMITED', 'Shopping'],
  ['AMAZON* 4K2HS81', 'Shopping', 'AMZNMKTPLACE'],
] as const;

const FARE = 390;

const LOAN_PAYMENT = 21_250;

/** A year of shopping, wages, savings, card bills, refunds, loan payments and investments. */
export function liveAYear(random: Random, start: Day, days: number): Happening[] {
  const life: Happening[] = [];
  const between = (least: number, most: number) => least + Math.floor(random() * (most - least + 1));
  const add = (happening: Omit<Happening, 'id'>) => {
    const full = { id: life.length + 1, ...happening };
    life.push(full);
    return full;
  };
  for (let index = 0; index < days; index += 1) {
    const day = addDays(start, index);
    const date = dateOf(day);
    for (let count = between(0, 3); count > 0; count -= 1) buy(day);
    if (!isWeekend(day) && random() < 0.8) ride(day);
    if (date === 25) move(day, 'current', 324_000, 'NORTHWIND LTD', 'SALARY', { ledger: 'Income', card: '', category: 'Salary' });
    if (date === 28)
      move(day, 'savings', between(900, 1900), 'INTEREST', 'GROSS', { ledger: 'Income', card: '', category: 'Other Income' });
    if (date === 3) between2(day, 'savings', between(1, 4) * 10_000, ['EASY SAVER', 'STANDING ORDER'], ['A LOVELACE', 'FROM CURRENT']);
    if (date === 17 && random() < 0.5) back(day, between(1, 3) * 10_000);
    if (date === 12) payBill(day, between(20_000, 60_000));
    if (date === 8) {
      const row = { ledger: 'LoanRepay', card: '', pence: LOAN_PAYMENT, category: '', name: 'Car loan' } as const;
      const seen = { account: 'current', amount: -LOAN_PAYMENT, payee: 'BLACK HORSE FINANCE', reference: 'DIRECT DEBIT' } as const;
      add({ day, seenBy: [seen], row, loan: true });
    }
    if (date === 20) {
      const seen = { account: 'current', amount: -between(1, 3) * 10_000, payee: 'VANTAGE INVEST', reference: 'ISA' } as const;
      add({ day, seenBy: [seen], row: null, brokerage: true });
    }
  }
  return life;

  function buy(day: Day): void {
    const [payee, category, bookedAs] = shops[between(0, shops.length - 1)];
    const account = random() < 0.4 ? 'credit' : 'current';
    const card = account === 'credit' ? 'Amex' : 'Monzo';
    const pence = random() < 0.2 ? between(2, 9) * 100 : 2 * between(125, 4500);
    const once = {
      day,
      seenBy: [{ account, amount: -pence, payee, reference: 'CARD PAYMENT' } as const],
      isCard: true,
      ...(bookedAs && { bookedAs }),
    };
    const changes = random() < 0.15;
    const row = { ledger: 'Spending', card, pence, category, name: payee } as const;
    // A tip, or a night more.
    const share = random() < 0.2 ? 0.6 : 0.85 + random() * 0.13;
    const purchase = add({ ...once, row, ...(changes ? { pendingAmount: -Math.round(pence * share) } : {}) });
    // Two coffees of the same price are two payments.
    if (!changes && random() < 0.04) add({ ...once, row: { ...row } });
    if (random() < 0.03) add({ ...once, seenBy: [{ ...once.seenBy[0], amount: -between(250, 9000) }], row: null, isCancelled: true });
    if (random() < 0.04) giveBack(day, purchase);
  }

  /** To work, and on most days home again. */
  function ride(day: Day): void {
    const seenBy: Happening['seenBy'] = [{ account: 'current', amount: -FARE, payee: 'TFL TRAVEL CHARGE', reference: 'CONTACTLESS' }];
    const row = { ledger: 'Spending', card: 'Monzo', pence: FARE, category: 'Transport', name: 'TFL TRAVEL CHARGE' } as const;
    for (let count = between(1, 2); count > 0; count -= 1) add({ day, seenBy, isCard: true, row: { ...row } });
  }

  function giveBack(day: Day, purchase: Happening): void {
    const [{ account, payee: shop }] = purchase.seenBy;
    const payee = purchase.bookedAs ?? shop;
    const paid = purchase.row!.pence;
    // All prices are even: nobody could tell a part of one from all of another.
    const amount = random() < 0.5 ? paid : 2 * Math.round(paid * 0.2) + 1;
    const later = addDays(day, between(3, 20));
    const seenBy = [{ account, amount, payee, reference: 'REFUND' }];
    if (account === 'credit') add({ day: later, seenBy, row: null, refundOf: purchase });
    else add({ day: later, seenBy, row: { ledger: 'Income', card: '', pence: amount, category: 'Refund', name: payee } });
  }

  function move(
    day: Day,
    account: AccountName,
    amount: Pence,
    payee: string,
    reference: string,
    row: { ledger: LedgerKind; card: string; category: string },
  ): void {
    add({ day, seenBy: [{ account, amount, payee, reference }], row: { ...row, pence: Math.abs(amount), name: payee } });
  }

  function between2(day: Day, to: AccountName, amount: Pence, out: [string, string], into: [string, string]): void {
    const seenBy = [
      { account: 'current', amount: -amount, payee: out[0], reference: out[1] },
      { account: to, amount, payee: into[0], reference: into[1] },
    ] as Happening['seenBy'];
    add({ day, seenBy, row: null });
  }

  function back(day: Day, amount: Pence): void {
    const seenBy = [
      { account: 'savings', amount: -amount, payee: 'A LOVELACE', reference: 'WITHDRAWAL' },
      { account: 'current', amount, payee: 'A LOVELACE', reference: 'TRANSFER' },
    ] as Happening['seenBy'];
    add({ day, seenBy, row: null });
  }

  function payBill(day: Day, amount: Pence): void {
    const seenBy = [
      { account: 'current', amount: -amount, payee: 'AMERICAN EXPRESS 3773', reference: 'BILL' },
      { account: 'credit', amount, payee: 'PAYMENT RECEIVED', reference: 'THANK YOU' },
    ] as Happening['seenBy'];
    add({ day, seenBy, row: { ledger: 'CreditRepay', card: 'Amex', pence: amount, category: '', name: 'Amex' } });
  }
}
