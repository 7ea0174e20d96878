import { formatMoney } from '#core/amounts';
import { standOut } from '#core/charts/standOut';
import { MoneyField } from '#core/elements/moneyField';
import { write } from '#core/elements/write';
import { NumberTween } from '#core/motion/numberTween';
import { progressOf, type Fund } from './funds';
import { goal, goalMenuItems, safeColour } from './templates';

const COUNT_MS = 650;

export const cardOf = (element: Element): HTMLElement => element.closest<HTMLElement>('.goal')!;
export const fundOf = (element: Element): string => cardOf(element).dataset.fund!;

export function countTo(figure: Element | null, text: string, isFromZero = false): void {
  NumberTween.to(figure, text, { duration: COUNT_MS, ...(isFromZero && { from: 0 }) });
}

/** One card for each fund. A card stays while its fund does, and with it what is being typed there. */
export class FundCards {
  readonly #cards = new Map<string, HTMLElement>();

  show(funds: readonly Fund[], isFromZero = false): void {
    const list = document.getElementById('goalsContainer')!;
    const names = new Set(funds.map(({ name }) => name));
    for (const [name, card] of this.#cards) {
      if (names.has(name)) continue;
      card.remove();
      this.#cards.delete(name);
    }
    for (const [index, fund] of funds.entries()) {
      const card = this.#cards.get(fund.name) ?? this.#add(list, fund);
      if (list.children[index] !== card) list.insertBefore(card, list.children[index] ?? null);
      this.#update(card, fund, isFromZero);
    }
  }

  /** The fund goes on in the same card. */
  rename(from: string, to: string): void {
    const card = this.#cards.get(from);
    if (!card || from === to) return;
    const template = document.createElement('template');
    template.innerHTML = goal({ name: to }).text;
    const renamed = template.content.firstElementChild as HTMLElement;
    const hadFocus = card.contains(document.activeElement);
    card.dataset.fund = to;
    card.querySelector('.goalHeader')!.replaceWith(renamed.querySelector('.goalHeader')!);
    if (hadFocus) card.querySelector<HTMLElement>('.toggleGoalDropdown')!.focus({ preventScroll: true });
    markFields(card);
    this.#cards.delete(from);
    this.#cards.set(to, card);
  }

  #add(list: HTMLElement, fund: Fund): HTMLElement {
    list.insertAdjacentHTML('beforeend', goal(fund).text);
    const card = list.lastElementChild as HTMLElement;
    markFields(card);
    this.#cards.set(fund.name, card);
    return card;
  }

  #update(card: HTMLElement, fund: Fund, isFromZero: boolean): void {
    const colour = safeColour(fund.colour);
    card.style.setProperty('--sinking-fund-colour', colour ? standOut(colour) : 'var(--green)');
    card.style.setProperty('--progress', String(progressOf(fund)));
    countTo(card.querySelector('.goalFunded'), formatMoney(fund.deposit), isFromZero);
    countTo(card.querySelector('.goalTarget'), formatMoney(fund.target), isFromZero);
    write(card.querySelector('.goalMenuItems'), goalMenuItems(fund));
  }
}

function markFields(card: HTMLElement): void {
  for (const field of card.querySelectorAll<HTMLElement>('.goalAmount > input')) MoneyField.mark(field);
}
