/*
 * Puts the demo household into the app's global stores. `fillMoney` replaces everything in one go
 * from a deep copy, so what areas later change in the stores does not reach the snapshot.
 * `keepMoney` can be called again and again after it: it turns switches on and refills only lists
 * that are empty. Neither keeps what was there before, so a caller who wants that back must put it
 * aside first.
 */
import { fillLoans } from '#containers/insights/loans/loanStore';
import { fillSubscriptions } from '#containers/transaction/subscriptions/subscriptionTracker';
import { UserState, type InterfaceSwitch } from '#core/state/userState';
import { applyFinancialSummary, FinancialState } from '#core/state/financialState';
import {
  fillBudgets,
  fillCards,
  fillConfig,
  fillMerchantMap,
  fillPortfolio,
  fillSinkingFunds,
  fillTransactions,
} from '#core/state/storeFill';
import type { TourSnapshot } from '#domain/productTour';

/** Fills the stores as at the start of the page, with the household's money. */
export function fillMoney(snapshot: TourSnapshot): void {
  const { initial, state, selection } = structuredClone(snapshot);
  const { config, cards, budgets, merchantMap, transactions, transactionFilterOptions, years } = state;
  // Read before the config is filled and written back after it, so the tooltip switch stays as the
  // user had it.
  const { TOOLTIPS } = UserState.INTERFACE;
  // How the page looks stays the user's own choice.
  fillConfig({ ...config, deskAppearance: UserState.CONFIG.deskAppearance });
  UserState.INTERFACE.TOOLTIPS = TOOLTIPS;
  fillCards(cards);
  fillBudgets(budgets);
  fillMerchantMap(merchantMap);
  fillTransactions({ transaction: transactions, transactionFilterOptions, years });
  FinancialState.OPENS_IN = selection;
  fillSinkingFunds(state.sinkingFunds);
  fillPortfolio(state.portfolio);
  fillLoans(initial.loans);
  FinancialState.LOANS.PORTFOLIO_VIEW = 'active';
  fillSubscriptions(initial.subscriptions.subscriptionTracking);
  const { entries, principal, totals, interestByMonth } = state.restEasy;
  // Assigning into the existing object keeps its identity for whoever already holds it.
  Object.assign(FinancialState.REST_EASY, { ENTRY: entries, PRINCIPAL: principal, TOTALS: totals, INTEREST: interestByMonth });
  FinancialState.CREDIT.ENTRY = initial.transactions.credit.entries;
  FinancialState.CREDIT.CARD_BALANCES = initial.credit.cardBalances;
  applyFinancialSummary(initial.summary);
}

/** Everything that can be switched off is shown, and what an area has emptied meanwhile is there again. */
export function keepMoney({ initial, state }: TourSnapshot): void {
  const { INTERFACE } = UserState;
  for (const name of Object.keys(INTERFACE) as InterfaceSwitch[]) if (name !== 'TOOLTIPS') INTERFACE[name] = true;
  // A portfolio that still has entries is left alone, along with any changes made to it. The copy
  // keeps later edits out of the snapshot.
  if (FinancialState.INVESTMENT.PORTFOLIO.length === 0) fillPortfolio(structuredClone(state.portfolio));
  if (FinancialState.LOANS.LIST.length === 0) fillLoans(structuredClone(initial.loans));
}
