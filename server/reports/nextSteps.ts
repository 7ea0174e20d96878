import type { Pence } from '#domain/money';
import { overspent, type MonthFacts } from './facts';

interface Step {
  title: string;
  reason: string;
}

/** What would help most in the month to come; there is always one. */
export function nextSteps(facts: MonthFacts, money: (pence: Pence) => string): [Step, ...Step[]] {
  const { beginsOn, moneyIn, moneyOut, left, cardDebt, cardsOwed, cardsOwedNow, leansOnCards, reserved, budgets } = facts;
  const toRepay = Math.min(cardDebt, cardsOwed);
  // What came in before the ledger's first day is unknown.
  const isWhole = beginsOn === null;
  const [worst] = overspent(facts);
  const steps: (Step | false)[] = [
    isWhole && left < 0 && moneyIn > 0 && { title: `Spend ${money(-left)} less`, reason: 'Then the month costs no more than it brings.' },
    isWhole && left < 0 && moneyIn === 0 && { title: 'Enter what came in', reason: 'No income stands in this month.' },
    worst && { title: `Bring ${worst.name} back to ${money(worst.total)}`, reason: `It went ${money(worst.excess)} over its budget.` },
    leansOnCards &&
      cardsOwedNow >= toRepay && {
        title: `Repay ${money(toRepay)} on your cards`,
        reason: toRepay === cardDebt ? 'That is what was added to their balances.' : 'That is all that was owed on them.',
      },
    isWhole &&
      left > 0 &&
      reserved <= 0 && { title: 'Put something aside', reason: `None of the ${money(left)} that was left went into Rava Devi.` },
    !isWhole && { title: 'Keep your ledger for a whole month', reason: 'Its report then says how the month went.' },
    budgets.areNew && moneyOut > 0 && { title: 'Set a first budget', reason: 'It shows during the month how much is left.' },
  ];
  const [first, ...others] = steps.filter((step) => step !== false && step !== undefined);
  return [first ?? { title: 'Keep going like this', reason: 'Nothing in this month asks for a change.' }, ...others];
}
