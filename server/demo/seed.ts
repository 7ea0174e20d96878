import { dayOf } from '#domain/dates';
import { RESOURCE_NAMES } from '#domain/resources';
import { addAccount, noteGain } from '#server/brokerage/portfolio';
import { changeConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { writeCards } from '#server/ledger/cards';
import { addEntry, addSpreadEntry } from '#server/ledger/entries';
import { addReserveMovement } from '#server/ledger/reserve';
import { chooseSubscription } from '#server/ledger/subscriptionChoices';
import { rememberMerchant } from '#server/merchants/merchantMap';
import { writeBudgets } from '#server/planning/budgets';
import { addLoan } from '#server/planning/loans/storedLoans';
import { addFund } from '#server/planning/sinkingFunds';
import { demoData, type DemoOptions } from './demoData';
import type { Movement } from './movements';
import { recordDemoChanges } from './recentChanges';

/**
 * Gives a new user the demo household's money, ending today. `rows` asks for a
 * ledger of about that size, to see how a large one behaves.
 */
export function seedDemo(context: ServerContext, userId: number, options?: DemoOptions): void {
  const data = demoData(dayOf(context.now()), options);
  context.changes.commit(userId, (raise) => {
    const { store } = context;
    changeConfig(store, userId, data.config);
    writeCards(store, userId, data.cards);
    writeBudgets(store, userId, data.budgets);
    for (const fund of data.funds) addFund(store, userId, fund);
    const loanIds = new Map(data.loans.map((loan) => [loan.id, addLoan(store, userId, { ...loan.phases[0], ...loan })]));
    storeMovements(store, userId, data.movements, loanIds);
    for (const movement of data.reserve) addReserveMovement(store, userId, movement);
    addAccount(store, userId, data.account);
    for (const { day, pence } of data.gains) noteGain(store, userId, day, pence);
    for (const { merchant, region, choice, day } of data.subscriptionChoices)
      chooseSubscription(store, userId, { name: merchant, region }, choice, day);
    recordDemoChanges(context, userId, data.movements);
    raise(...RESOURCE_NAMES);
  });
}

function storeMovements(store: Store, userId: number, movements: readonly Movement[], loanIds: ReadonlyMap<number, number>): void {
  const merchants = new Map<string, Movement>();
  for (const movement of movements) {
    const { instalments, loanId } = movement;
    if (instalments) addSpreadEntry(store, userId, movement, instalments);
    else addEntry(store, userId, loanId ? { ...movement, loanId: loanIds.get(loanId) } : movement);
    if (movement.card && movement.ledger === 'Spending') merchants.set(`${movement.name}/${movement.region}`, movement);
  }
  for (const { name, category = '', card = '', region = '' } of merchants.values())
    rememberMerchant(store, userId, { name, category, card, region });
}
