import { applyCardBalanceDeltas } from '#core/ledger/creditActions';
import { formatMoney } from '#core/amounts';
import { formatDate } from '#core/dates';
import { html, type Markup } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { BankReviewRow } from '#domain/bankRecords';
import { currencies, currencyOfRegion } from '#domain/currencies';
import { LEDGER_KINDS } from '#domain/ledger/entry';
import { findOpeningDay, isUpToOpening } from '#domain/ledger/openingBalance';
import type { ReviewLoans } from '../records/loans';
import { NO_FUND, offeredCards, offeredCategories, offeredFunds, type ReviewChoices, type ReviewValues } from '../records/reviewChoices';
import { describeDoubt, displayDate, isWithdrawn, recordAmount, recordDay, wasOnItsWay } from '../records/recordWords';
import { actionButtons, brokerageFields, canImport, mappingField } from './actionButtons';
import { fieldLine, selectField, type Option } from './controls';
import { loanFields } from './loanFields';
import { ledgerNames } from './reviewRow';

const byValue = (values: readonly string[]): Option[] => values.map((value) => ({ value }));

const only = (options: readonly Option[], fixed: string | null): Option[] =>
  options.map((option) => ({ ...option, isDisabled: fixed !== null && option.value !== fixed }));

function creditCards(fixed: string | null): Option[] {
  const balances = applyCardBalanceDeltas(FinancialState.CREDIT.CARD_BALANCES, UserState.CARDS.CREDIT, []);
  return only(
    balances.map(({ name, amount }) => ({ value: name, detail: formatMoney(amount) })),
    fixed,
  );
}

function merchantField(id: string, name: string): Markup {
  return fieldLine(
    'Merchant',
    html`<input class="input bankReviewMerchantField" type="text" maxlength="180" autocomplete="off" spellcheck="false" aria-label="Merchant" data-bank_review_name="${id}" value="${name}">`,
  );
}

/** Beside money with the same sign only the code tells the two apart. */
function ownCurrencyBeside(foreign: string): string {
  const { CODE, SYMBOL } = currencyOfRegion(UserState.REGION);
  return Object.values(currencies).some((other) => other.CODE === foreign && other.SYMBOL === SYMBOL) ? CODE : UserState.CURRENCY;
}

function ownAmountField(id: string, amount: string, foreign: string): Markup {
  return fieldLine(
    `Amount in ${ownCurrencyBeside(foreign)}`,
    html`<input class="input bankReviewMoney" type="text" autocomplete="off" aria-label="Amount in your currency" data-bank_review_own_amount="${id}" value="${amount}">`,
  );
}

function kindFields(row: BankReviewRow, values: ReviewValues, choices: ReviewChoices): Markup {
  const { bankImportId: id } = row.lumetoBankTransaction;
  const { ledger, category, card, region } = values;
  const categorySelect = () => selectField(id, 'category', 'Category', byValue(offeredCategories(ledger)), category);
  const regionSelect = () => selectField(id, 'region', 'Region', byValue(Object.keys(currencies)), region);
  if (ledger === 'Income') return html`${categorySelect()}${regionSelect()}`;
  if (ledger === 'CreditRepay') {
    const movements = [
      { value: 'repayment', label: 'Repayment', isDisabled: !choices.canBe(row, ledger, 'repayment') },
      { value: 'cash_advance', label: 'Cash advance', isDisabled: !choices.canBe(row, ledger, 'cash_advance') },
    ];
    return selectField(id, 'action', 'Movement', movements, values.action);
  }
  const funds = [{ value: NO_FUND, label: 'None' }, ...byValue(offeredFunds())];
  return html`${categorySelect()}${selectField(id, 'card', 'Card', only(byValue(offeredCards()), choices.fixedCard(row)), card)}${regionSelect()}${selectField(id, 'sinking_fund', 'Sinking fund', funds, values.sinking_fund)}`;
}

function ledgerFields(row: BankReviewRow, values: ReviewValues, { choices, loans }: FormContext): Markup {
  const { bankImportId: id, ledgerLink, asksAmount } = row.lumetoBankTransaction;
  const { ledger } = values;
  const noCards = UserState.CARDS.CREDIT.length === 0 ? 'Add a credit card in Settings' : 'Select credit card';
  const kinds = LEDGER_KINDS.map((value) => ({ value, label: ledgerNames[value], isDisabled: !choices.canBe(row, value) }));
  return html`${ledger === 'CreditRepay' ? selectField(id, 'card', 'Credit card', creditCards(choices.fixedCard(row)), values.card, noCards) : merchantField(id, values.name)}
${asksAmount && !ledgerLink ? ownAmountField(id, values.own_amount, row.transactionAmount.currency) : ''}
${ledgerLink ? '' : selectField(id, 'ledger', 'Ledger', kinds, ledger)}
${ledger === 'LoanRepay' ? loanFields(row, values, loans) : kindFields(row, values, choices)}`;
}

/** Said before the decision: later the record is one row among many. Of what was on its way when its bank was linked only the user knows. */
function olderNote(row: BankReviewRow): Markup | string {
  const { ledgerLink, importState } = row.lumetoBankTransaction;
  if (ledgerLink || importState !== 'baseline' || !canImport(row.lumetoBankTransaction)) return '';
  const opening = findOpeningDay(FinancialState.TRANSACTION.LIST);
  return isUpToOpening(formatDate(recordDay(row), 'DD/MM/YYYY'), opening)
    ? html`<p class="bankReviewOlder caption">
        This transaction is older than your opening balance, which holds that money already. Your main account stays as it is.
      </p>`
    : '';
}

/** What the bank has taken back, or shows again after that. */
function withdrawnNote(row: BankReviewRow): Markup | string {
  const meta = row.lumetoBankTransaction;
  const isTrue = recordAmount(row) < 0 ? 'you did pay' : 'the money did arrive';
  const isBack = meta.classification.reviewReasons?.includes('shown_again');
  const note = isWithdrawn(meta)
    ? `The bank has taken this payment back. Keep it if ${isTrue}, or remove it from your ledger.`
    : isBack && `The bank had taken this payment back, and shows it again. Add it if ${isTrue}, or ignore it.`;
  return note ? html`<p class="bankReviewOlder caption">${note}</p>` : '';
}

function doubtNote({ lumetoBankTransaction: meta }: BankReviewRow): Markup | string {
  const doubt = meta.reconciliation?.requiresAction || wasOnItsWay(meta) ? describeDoubt(meta) : '';
  return doubt ? html`<p class="bankReviewOlder caption">${doubt}</p>` : '';
}

/** None of the ledger's kinds is for money that was only put aside. */
function savingsNote({ lumetoBankTransaction: { ledgerLink, classification } }: BankReviewRow, { ledger }: ReviewValues): Markup | string {
  const isUnknown = !ledgerLink && !classification.category && (ledger === 'Spending' || ledger === 'Income');
  return isUnknown
    ? html`<p class="bankReviewOlder caption">
        ${ledger === 'Spending' ? 'Moved into your savings' : 'Back from your savings'}? Link them in the settings, or ignore this and enter it in Rava Devi if it isn’t there.
      </p>`
    : '';
}

/** A card's or a loan's payment bears that one's name, and who paid or got it decides whether that is right. */
function bankNameNote({ creditorName, debtorName }: BankReviewRow, { ledger }: ReviewValues): Markup | string {
  const name = creditorName?.trim() || debtorName?.trim();
  return name && (ledger === 'CreditRepay' || ledger === 'LoanRepay')
    ? html`<p class="bankReviewOlder caption">The bank calls it ${name.replace(/\.$/, '')}.</p>`
    : '';
}

export interface FormContext {
  accountLabel: string;
  /** Whether the user enters by hand what goes into the reserve. */
  entersSavings: boolean;
  choices: ReviewChoices;
  loans: ReviewLoans;
}

/** Everything below a record: how it enters the ledger, and what can be done with it. */
export function reviewDetails(row: BankReviewRow, context: FormContext): Markup {
  const { accountLabel, choices } = context;
  const meta = row.lumetoBankTransaction;
  const { bankImportId: id, reconciliation, ledgerLink } = meta;
  const values = choices.valuesOf(row);
  const isAsked = reconciliation?.requiresAction === true;
  const isFixed = isAsked && ledgerLink?.type === 'LoanRepay';
  return html`<div class="bankReviewDetails${isAsked ? ' hasQuestion' : ''}" data-bank_review_details="${id}">
<p class="bankReviewContext caption">${accountLabel} · ${displayDate(recordDay(row))}</p>
${isFixed ? '' : html`<div class="bankReviewFields">${ledgerFields(row, values, context)}</div>`}
${isAsked ? '' : html`${mappingField(meta, values.ledger, choices.isRemembering(row))}${brokerageFields(meta, values.brokerage)}`}
${isAsked || !context.entersSavings || choices.fixedCard(row) ? '' : savingsNote(row, values)}${bankNameNote(row, values)}${olderNote(row)}${withdrawnNote(row)}${doubtNote(row)}
<div class="bankReviewActions"><div class="bankReviewActionButtons" data-bank_review_action_host="${id}">${actionButtons(row, values.ledger, choices)}</div>
<p class="bankReviewRowStatus" data-bank_review_status="${id}" role="status" aria-live="polite"></p></div>
</div>`;
}
