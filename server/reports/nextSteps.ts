import type { Pence } from '#domain/money';
import { overspent, type MonthFacts } from './facts';

interface Step {
  title: string;
  reason: string;
}

/** What would help most in the month to come; there is always one. */
export function nextSteps(facts: MonthFacts, money: (pence: Pence) => string): [Step, ...Step[]] {
  const { moneyIn, moneyOut, cardDebt, reserved, budgets } = facts;
  const left = moneyIn - moneyOut;
  const [worst] = overspent(facts);
  const steps: (Step | false)[] = [
    left < 0 && moneyIn > 0 && { title: `Spend ${money(-left)} less`, reason: 'Then the month costs no more than it brings.' },
    worst && { title: `Bring ${worst.name} back to ${money(worst.total)}`, reason: `It went ${money(worst.excess)} over its budget.` },
    cardDebt > 0 && { title: `Repay ${money(cardDebt)} on your cards`, reason: 'That is what was added to their balances.' },
    left > 0 && reserved <= 0 && { title: 'Put something aside', reason: `None of the ${money(left)} that was left went into Rava Devi.` },
    budgets.set === 0 && moneyOut > 0 && { title: 'Set a first budget', reason: 'It shows during the month how much is left.' },
  ];
  const [first, ...others] = steps.filter((step) => step !== false && step !== undefined);
  return [first ?? { title: 'Keep going like this', reason: 'Nothing in this month asks for a change.' }, ...others];
}
