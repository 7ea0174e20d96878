import { untilUserIsFree } from '#containers/shared-ui/unfinished/userBusy';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { owedOnCard } from '#domain/ledger/cardDebt';
import { isAmountOwed } from '#domain/ledger/entry';
import { isLedgerNew } from '#domain/ledger/openingBalance';

/** Then the history of notifications keeps it. */
const shownMs = 30_000;

/** Without linked banks only the person knows what their credit cards owed at first. They are asked once, and again with a further card. */
export async function askAmountsOwed(): Promise<void> {
  const isAsked = () => UserState.CARDS.CREDIT.some(isUntold);
  if (!isAsked()) return;
  await untilUserIsFree();
  if (!isAsked()) return;
  EventBus.emit('Notification:Show', {
    tone: 'info',
    eyebrow: 'Credit cards',
    title: 'Amount Owed',
    message: 'Enter what you owe on your credit cards today, so that your net worth is right.',
    sourceKey: `amount-owed-${UserState.CARDS.CREDIT.length}`,
    action: { event: 'AmountsOwed:Open', label: 'Enter Amount' },
    duration: shownMs,
  });
}

/**
 * Whether a card owes more than its payments say: any may in the ledger's first week, or while it has none, and later one that was paid
 * more than was bought there. Of a linked card its bank tells by itself.
 */
function isUntold(card: string): boolean {
  const { LIST } = FinancialState.TRANSACTION;
  const rows = LIST.filter((row) => row.card === card);
  if (rows.some(isAmountOwed)) return false;
  const isLinked = rows.some(({ ledger, lumetoBankTransaction }) => ledger === 'Spending' && lumetoBankTransaction);
  return isLedgerNew(LIST) || rows.length === 0 || (owedOnCard(rows) < 0 && !isLinked);
}
