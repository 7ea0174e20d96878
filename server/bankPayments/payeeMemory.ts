import { findMerchant } from '#domain/catalogue/findMerchant';
import type { LedgerKind } from '#domain/ledger/entry';
import { compactKey } from '#domain/merchants';
import { tidyMerchantText } from '#domain/merchantText';
import { statementOf, type Store } from '#server/core/database';
import type { BankRecord } from './bankRecord';
import type { Household } from './household';
import { selectRules, type RememberedChoices } from './payeeRules';
import { namesSomebody, payeeKey } from './payees';

type Filed = Pick<RememberedChoices, 'merchant' | 'category'>;

/** As the ledger has it, with what its bank said of it. */
type Payment = RememberedChoices & { id: number; paidWith: string; text: string | null; isHere: 0 | 1; hasRule: 0 | 1; isTyped: 0 | 1 };

/** What is known of a payee, whichever bank or file tells of a payment: the ledger is the memory, and nobody has to teach it. */
export class PayeeMemory {
  /** The last ones, the newest first, and whether this account has told of them. */
  readonly payments: readonly Payment[];
  readonly #store: Store;
  readonly #payee: { userId: number; accountId: string; key: string; isEverywhere: number };

  constructor(
    household: Household,
    /** As an account tells of it, or a file. */
    { counterparty, payeeKey: key = payeeKey(counterparty), accountId = '' }: Pick<BankRecord, 'counterparty'> & Partial<BankRecord>,
    /** Whether money that came in with such a text was of the same kind. */
    isAlike = (_text: string): boolean => true,
  ) {
    const { store, userId } = household;
    this.#store = store;
    // "TRANSFER" alone is somebody else's at each bank.
    this.#payee = { userId, accountId, key, isEverywhere: Number(namesSomebody(key)) };
    const payments = key === '' ? [] : (statementOf(store, PAYMENTS).all({ ...this.#payee, text: compactKey(counterparty) }) as Payment[]);
    this.payments = withoutGoods(household, payments, counterparty).filter(
      ({ ledger, text }) => ledger !== 'Income' || isAlike(text ?? ''),
    );
  }

  /** The credit card whose bills are paid there, mostly. */
  get billedCard(): string | undefined {
    const cards = this.payments.slice(0, 3).map(({ card, action }) => (action === 'repayment' ? card : undefined));
    return cards.find((card) => card && cards.filter((each) => each === card).length * 2 > cards.length);
  }

  /**
   * What the user calls the payee, and files it under: what most of the last three payments say, for one alone may be an exception, and else
   * the last. What was ticked for the future is always one of the three, and older payments don't matter then; nor do those of other
   * accounts, if it was ticked for this one.
   */
  habit(ledger: LedgerKind): Partial<Filed> {
    const named = this.payments.filter((each) => each.ledger === 'Spending' || each.ledger === ledger);
    // Bills and instalments go by their card and loan.
    if (named.length === 0 || ledger === 'CreditRepay' || ledger === 'LoanRepay') return {};
    // Few have one, and a file's thousands of payees are asked about at once.
    const [rule] = named[0].hasRule ? selectRules(this.#store, NEWEST_RULE, { ...this.#payee, ledger }) : [];
    const isOwn = rule !== undefined && rule.accountId === this.#payee.accountId;
    const said: Filed[] = named.filter((each) => each.ledger === ledger && each.id >= (rule?.entryId ?? 0) && (each.isHere || !isOwn));
    if (rule) said.splice(2, Infinity, named.find(({ id }) => id === rule.entryId) ?? rule.choices!);
    const merchant = usual((said.length > 0 ? said : named).map((each) => each.merchant));
    const category = usual(said.map((each) => each.category));
    return { merchant, ...(category !== undefined && { category }) };
  }
}

/** Shops where people buy everything. */
const SELLS_ALL = ['Groceries', 'Shopping'];

/** Who types "Lunch" says what they bought at the supermarket that day, unless they file all that is bought there alike. */
function withoutGoods(household: Household, payments: readonly Payment[], counterparty: string): readonly Payment[] {
  const bought = payments.filter(({ ledger }) => ledger === 'Spending');
  const isFiledAlike = bought.length > 1 && bought.every(({ category }) => category === bought[0].category);
  if (isFiledAlike || !payments.some(({ isTyped }) => isTyped)) return payments;
  const { region } = household;
  const shop = findMerchant(tidyMerchantText(counterparty), region)?.merchant;
  if (!shop || !SELLS_ALL.includes(shop.category)) return payments;
  const usualCategory = household.spendingCategory(shop.category);
  const isOfShop = ({ merchant, category }: Payment) => category === usualCategory || findMerchant(merchant, region)?.merchant === shop;
  return payments.filter((each) => !each.isTyped || isOfShop(each));
}

const usual = ([last, second, third]: readonly string[]): string | undefined => (second !== undefined && second === third ? second : last);

const NEWEST_RULE = `
  WHERE user_id = @userId AND payee_key = @key AND (@isEverywhere OR account_id = @accountId) AND is_paused = 0
    AND choices ->> '$.choices.ledger' = @ledger ORDER BY account_id = @accountId DESC, entry_id DESC, rowid DESC LIMIT 1`;

/** What somebody doesn't want remembered isn't. Files that came long ago have left but their whole text. */
const PAYMENTS = `
  SELECT id, ledger, name AS merchant, category, region, iif(ledger = 'CreditRepay', card, NULL) AS card, card AS paidWith, action, loan_id AS loanId,
         iif(ledger = 'Income', (SELECT counterparty || ' ' || reference FROM bank_records WHERE entry_id = id AND role IS NULL), NULL) AS text,
         @accountId != '' AND EXISTS (SELECT 1 FROM bank_records WHERE entry_id = id AND role IS NULL AND account_id = @accountId) AS isHere,
         EXISTS (SELECT 1 FROM bank_mappings WHERE user_id = @userId AND payee_key = @key) AS hasRule,
         ledger = 'Spending' AND entry_key IS NOT NULL AS isTyped
  FROM (SELECT entry_id FROM bank_records INDEXED BY bank_records_of_payee
        WHERE user_id = @userId AND payee_key = @key AND entry_id IS NOT NULL AND role IS NULL AND (@isEverywhere OR account_id = @accountId)
          AND entry_id NOT IN (SELECT entry_id FROM bank_mappings WHERE user_id = @userId AND payee_key = @key AND is_paused = 2)
        UNION SELECT entry_id FROM file_payments WHERE user_id = @userId AND payee_key = @key AND entry_id IS NOT NULL
        UNION SELECT entry_id FROM file_payments WHERE user_id = @userId AND payee_key = @text AND entry_id IS NOT NULL
        ORDER BY entry_id DESC LIMIT 30)
       JOIN ledger_entries ON id = entry_id
  ORDER BY id DESC`;
