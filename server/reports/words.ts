import type { Pence } from '#domain/money';
import type { MonthFacts } from './facts';

/** "12%" of more than nothing; what rounds to none or all of it says so. */
export function shareText(part: Pence, whole: Pence): string {
  const percent = whole === 0 ? 0 : Math.round((part / whole) * 100);
  if (percent === 0 && part > 0) return 'less than 1%';
  if (percent === 100 && part < whole) return 'more than 99%';
  return `${percent}%`;
}

/** Bills alone don't say that less is owed. */
export function cardChange({ cards, cardDebt, hasBillsAlone }: MonthFacts, money: (pence: Pence) => string): string {
  if (cardDebt === 0) return 'Card balances stayed as they were';
  if (cardDebt < 0 && hasBillsAlone) return `${money(cards.repaid)} was paid back to your cards`;
  return `Card balances ${cardDebt > 0 ? 'grew' : 'fell'} by ${money(Math.abs(cardDebt))}`;
}

/** "Salary and Sales". */
export function listNames(names: Iterable<string>): string {
  const [first = '', second, ...others] = names;
  if (!second) return first;
  return others.length > 0 ? `${first}, ${second} and others` : `${first} and ${second}`;
}
