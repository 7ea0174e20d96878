import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { tellCardMovement, type AccountNames, type CardPayment } from '#domain/ledger/cardMovements';
import type { LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import { remembered } from '#domain/remembered';
import type { LedgerMode } from '../session/attributes';
import type { CsvValue, ImportSession } from '../session/importSession';
import { getMerchantChoice, getMerchantValueName } from '../session/merchantChoices';

/** A payment that has to do with a credit card, whatever the lines make of all rows like it. */
export interface CardMovement {
  mode: LedgerMode;
  card: string;
  isMoneyBack: boolean;
  /** The file's text alone doesn't tell a card's bill from a shop of that name, or from money back. */
  isDoubtful: boolean;
}

/** As the lines have it: what a file's payments have to do with credit cards is asked once for each merchant. */
export class CardMovements {
  readonly #answers = new Map<string, CardMovement | null>();
  readonly #names: AccountNames;

  constructor(
    private readonly session: ImportSession,
    /** Whether this file has purchases there. */
    private readonly isBoughtAt: (value: CsvValue) => boolean,
  ) {
    const { CREDIT, DEBIT } = UserState.CARDS;
    // Until the server has said more, the cards bear their own names.
    const nameAll = (cards: readonly string[]) => cards.map((card) => ({ card, names: [card] }));
    this.#names = session.accountNames ?? { creditCards: nameAll(CREDIT), others: nameAll(DEBIT) };
  }

  /** The other columns may say more than the merchant's: `reference` is what they say of a card's bill. */
  find(value: CsvValue, mode: LedgerMode, card: string, reference: string): CardMovement | null {
    if (!UserState.CARDS.CREDIT.length) return null;
    const key = [value.id, mode, card, reference].join('\n');
    const known = this.#answers.get(key);
    if (known !== undefined) return known;
    const answer = this.#tell(value, mode, card, reference);
    this.#answers.set(key, answer);
    return answer;
  }

  #tell(value: CsvValue, mode: LedgerMode, card: string, reference: string): CardMovement | null {
    const { CREDIT } = UserState.CARDS;
    const isCredit = CREDIT.includes(card);
    const isKnown = shopsIn(FinancialState.TRANSACTION.LIST).has(normaliseName(getMerchantValueName(this.session, value)));
    const { hash, billedCard } = getMerchantChoice(this.session, value);
    const isRecognised = hash !== '';
    // A repayment reaches the card's own account, and leaves all others.
    const isOut = mode === 'spending' || (mode === 'creditRepayment' && !isCredit);
    const isShop = isRecognised || (isCredit && (isKnown || this.isBoughtAt(value)));
    const movement = tell(value, { isOut, isCredit, card, isShop, reference, names: this.#names, billedCard });
    // An upload has no field for cash from a card.
    if (!movement || movement.action === 'cash_advance') return null;
    const isDoubtful = !movement.isSure;
    // Who the merchants are is only asked behind the first page.
    if (isDoubtful && !isCredit && (isKnown || this.session.step === 'headers')) return null;
    const isMoneyBack = movement.ledger === 'Income';
    return { mode: isMoneyBack ? 'income' : 'creditRepayment', card: movement.card, isMoneyBack, isDoubtful };
  }
}

type Movement = ReturnType<typeof tellCardMovement>;

const told = new WeakMap<CsvValue, Map<string, Movement>>();
const textOfNames = remembered((names: AccountNames) => JSON.stringify(names));

/** A file has thousands of texts, and the preview asks about all of them after every line that is drawn. */
function tell(value: CsvValue, payment: Omit<CardPayment, 'payee'>): Movement {
  const answers = told.get(value) ?? new Map<string, Movement>();
  told.set(value, answers);
  const key = [payment.isOut, payment.isShop, payment.card, payment.reference, payment.billedCard, textOfNames(payment.names)].join('\n');
  const known = answers.get(key);
  if (known !== undefined) return known;
  const movement = tellCardMovement({ ...payment, payee: value.rawValue });
  answers.set(key, movement);
  return movement;
}

/** Where the user has bought something before. */
const shopsIn = remembered(
  (entries: readonly LedgerEntry[]): ReadonlySet<string> =>
    new Set(entries.filter(({ ledger }) => ledger === 'Spending').map(({ name }) => normaliseName(name))),
);
