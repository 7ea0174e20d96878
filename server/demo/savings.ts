import { addMonths, dayInMonth, firstDayOfMonth, makeDay, monthOf, yearOfMonth, type Day } from '#domain/dates';
import type { BrokerageAccount } from '#server/brokerage/portfolio';
import { holdingOf } from '#server/brokerage/sandbox/shares';
import type { ReserveMovement } from '#server/ledger/engines/reserve';
import type { Loan } from '#server/planning/loans/agreement';
import { loanPlan } from '#server/planning/loans/schedule';
import type { Movement, Span } from './movements';

const INTEREST_RATE = 0.031;

/** A standing order into the reserve, the odd emergency, and interest on the first of the month. */
export function reserveMovements({ from, to }: Span, firstDeposit: number): Omit<ReserveMovement, 'id'>[] {
  const movements = [{ day: from, pence: firstDeposit, name: 'Emergency Fund' }];
  let balance = firstDeposit;
  const move = (day: Day, pence: number, name: string): void => {
    if (day <= from || day > to) return;
    movements.push({ day, pence, name });
    balance += pence;
  };
  for (let month = addMonths(firstDayOfMonth(from), 1); month <= to; month = addMonths(month, 1)) {
    move(month, Math.round((balance * INTEREST_RATE) / 12), 'Interest');
    if (monthOf(month) === 2) move(dayInMonth(month, 17), -42_000, 'Emergency Fund');
    move(dayInMonth(month, 28), 21_000, 'Emergency Fund');
  }
  return movements;
}

/** One loan that runs and one that is paid off. */
export function demoLoans({ to }: Span): Loan[] {
  const month = firstDayOfMonth(to);
  const loan = (
    id: number,
    name: string,
    pence: number,
    monthsAgo: number,
    months: number,
    periods: Loan['phases'][number]['periods'],
  ): Loan => ({
    id,
    name,
    pence,
    depositPence: 0,
    overpaymentMode: 'REDUCE_TERM',
    phases: [{ id, startDay: dayInMonth(addMonths(month, -monthsAgo), 2), months, periods }],
  });
  return [
    loan(1, 'Car loan', 1_480_000, 15, 60, [{ rate: 0.059, length: 24 }, { rate: 0.068 }]),
    loan(2, 'Kitchen loan', 216_000, 25, 12, [{ rate: 0 }]),
  ];
}

/** The agreed instalments on the third of each month, now and then a little more. */
export function loanPayments(loans: readonly Loan[], { from, to }: Span): Movement[] {
  return loans.flatMap((loan) =>
    loanPlan(loan)
      .slice(1)
      .map(({ month, paid }, index): Movement => {
        const extra = loan.phases[0].months > 12 && index % 6 === 5 ? 10_000 : 0;
        return {
          ledger: 'LoanRepay',
          day: makeDay(yearOfMonth(month), (month % 12) + 1, 3),
          pence: paid + extra,
          name: loan.name,
          loanId: loan.id,
          overpaidPence: extra,
          source: extra > 0 ? 'manual' : 'bank_sync',
          paymentRail: extra > 0 ? 'manual' : 'direct_debit',
        };
      })
      .filter(({ day }) => day >= from && day <= to),
  );
}

/** Everything bought is still held, so what was paid in is what it cost and the cash beside it. */
export const demoAccount: BrokerageAccount = {
  id: '5d1c3f0a-7c52-4e0b-9a64-0c1f5f2f7a11',
  label: 'Stocks & Shares ISA',
  currency: 'GBP',
  cashPence: 41_208,
  appliedPence: 1_804_627,
  holdings: [
    holdingOf('VWRL', 80, 708_550),
    holdingOf('AAPL', 20, 302_963),
    holdingOf('SAP', 15, 287_895),
    holdingOf('MSFT', 10, 271_301),
    holdingOf('SHEL', 72, 192_710),
  ],
};

const DIVIDENDS = [
  { name: 'Vanguard FTSE All-World', symbol: 'VWRL', months: [3, 6, 9, 12], date: 27, pence: 3_184 },
  { name: 'Shell', symbol: 'SHEL', months: [3, 6, 9, 12], date: 22, pence: 1_912 },
];

/** Dividends, and one sale with the purchases behind it. */
export function brokerageMovements({ from, to }: Span): Movement[] {
  const movements: Movement[] = [];
  for (let month = firstDayOfMonth(from); month <= to; month = addMonths(month, 1)) {
    for (const { name, symbol, months, date, pence } of DIVIDENDS) {
      if (!months.includes(monthOf(month))) continue;
      const day = dayInMonth(month, date);
      const rows = [
        { label: 'Movement', value: 'Dividends' },
        { label: 'Symbol', value: symbol },
        { label: 'Account', value: demoAccount.label },
      ];
      movements.push({ ledger: 'Income', category: 'Dividends', day, pence, name, brokerage: { id: recordId(day, symbol), rows } });
    }
  }
  const sold = addMonths(to, -5);
  movements.push({
    ledger: 'Income',
    category: 'Realised gains',
    day: sold,
    pence: 21_460,
    name: 'NVIDIA',
    brokerage: {
      id: recordId(sold, 'NVDA'),
      rows: [
        { label: 'Movement', value: 'Realised gains' },
        { label: 'Symbol', value: 'NVDA' },
        { label: 'Shares sold', value: '5' },
        { label: 'Account', value: demoAccount.label },
        { label: 'Purchase 1: Shares bought', value: '3' },
        { label: 'Purchase 1: Purchase price per share', value: '$92.10' },
        { label: 'Purchase 2: Shares bought', value: '2' },
        { label: 'Purchase 2: Purchase price per share', value: '$108.44' },
      ],
    },
  });
  return movements.filter(({ day }) => day >= from && day <= to);
}

/** Brokerage records are known by UUIDs. */
function recordId(day: Day, symbol: string): string {
  const code = [...symbol]
    .map((letter) => letter.charCodeAt(0).toString(16))
    .join('')
    .padEnd(12, '0')
    .slice(0, 12);
  return `${day}-0000-4000-8000-${code}`;
}
