import type { BankMappingsReply, BankTransactionMapping } from '#domain/bankReview';
import { Household } from '#server/bankPayments/household';
import { PayeeMemory } from '#server/bankPayments/payeeMemory';
import { selectRules, setRuleState, type PayeeRule } from '#server/bankPayments/payeeRules';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { describePayee } from './describe';

const GONE = 'This transaction mapping is no longer there.';

/** The rules of one account, newest first. */
export function readMappings(household: Household, accountId: string): BankMappingsReply {
  const { store, userId } = household;
  const mappings = selectRules(store, 'WHERE user_id = ? AND account_id = ? AND is_paused < 2 ORDER BY rowid DESC', userId, accountId).map(
    (mapping) => describeMapping(household, mapping),
  );
  const active = mappings.filter(({ status }) => status === 'active').length;
  return { mappings, counts: { active, paused: mappings.length - active } };
}

export function pauseMapping(store: Store, userId: number, id: string, status: unknown): string {
  const mapping = findOwn(store, userId, id);
  if (status !== 'active' && status !== 'paused') throw new Refusal('Choose whether the mapping is active or paused.');
  const missing = status === 'active' ? whatIsMissing(new Household(store, userId), mapping) : null;
  if (missing) throw new Refusal(missing.message);
  setRuleState(store, mapping.id, status);
  return mapping.accountId;
}

/** Without a rule the payee's last payment would go on deciding: the user wants to be asked. */
export function deleteMapping(store: Store, userId: number, id: string): string {
  const mapping = findOwn(store, userId, id);
  setRuleState(store, mapping.id, 'refused');
  return mapping.accountId;
}

function findOwn(store: Store, userId: number, id: string): PayeeRule {
  const [mapping] = selectRules(store, 'WHERE id = ? AND user_id = ?', id.toLowerCase(), userId);
  if (!mapping || mapping.state === 'refused') throw new Refusal(GONE);
  return mapping;
}

function describeMapping(household: Household, mapping: PayeeRule): BankTransactionMapping {
  const { id, outcome, state, lastMatchedAt, matchCount, accountId, payee, direction } = mapping;
  const reason = whatIsMissing(household, mapping)?.reason ?? (state === 'paused' ? 'user_paused' : '');
  return {
    id,
    outcome,
    mode: household.accounts.get(accountId)?.importsByItself ? 'automatic' : 'review',
    status: reason === '' ? 'active' : 'paused',
    statusReason: reason,
    when: describePayee(household, { accountId, amount: direction, counterparty: payee }),
    // A text, which nobody takes for a promise.
    // oxlint-disable-next-line unicorn/no-thenable
    then: describeOutcome(household, mapping),
    lastMatchedAt,
    matchCount,
  };
}

const kindNames = { Spending: 'spending', Income: 'income', CreditRepay: 'a credit card movement', LoanRepay: 'a loan payment' };

function describeOutcome(household: Household, { accountId, payee, choices, brokerageAccountId }: PayeeRule): string {
  const label = household.brokerages.find(({ accountId }) => accountId === brokerageAccountId)?.label ?? 'a brokerage account';
  if (!choices) return `Leave to ${label}, which records it already`;
  const { ledger, sinkingFund } = choices;
  const { merchant, category } = { ...choices, ...new PayeeMemory(household, { counterparty: payee, accountId }).habit(ledger) };
  const details = [merchant, category, sinkingFund ? `paid by ${sinkingFund}` : ''].filter(Boolean).join(', ');
  return `Add as ${kindNames[ledger]}: ${details}${brokerageAccountId ? `; what ${label} records is left to it` : ''}`;
}

/** A rule rests while what it points to is gone. */
function whatIsMissing(
  household: Household,
  { accountId, choices, brokerageAccountId }: PayeeRule,
): { reason: string; message: string } | null {
  const account = household.accounts.get(accountId);
  if (!account?.isConnected) return { reason: 'bank_consent_expired', message: 'Reconnect this bank before using the mapping again.' };
  if (!choices)
    return household.brokerages.some((brokerage) => brokerage.accountId === brokerageAccountId)
      ? null
      : { reason: 'brokerage_missing', message: 'Reconnect the brokerage account before using the mapping again.' };
  if (choices.ledger === 'LoanRepay' && !household.loans.some(({ id }) => id === choices.loanId))
    return { reason: 'loan_missing', message: 'The loan of this mapping is gone. Review another payment to replace the mapping.' };
  const card = choices.card ?? account.card;
  if (choices.ledger === 'LoanRepay' || choices.ledger === 'Income') return null;
  return card && [...household.creditCards, ...household.debitCards].includes(card)
    ? null
    : { reason: 'card_missing', message: 'The card of this mapping is gone. Review another payment to replace the mapping.' };
}
