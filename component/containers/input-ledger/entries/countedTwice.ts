import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import type { NotificationRequest } from '#core/notificationRequest';
import { UNCONFIRMED } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { groupBy } from '#domain/groupBy';
import type { LedgerEntry, LedgerKind } from '#domain/ledger/entry';

/** Stays for longer than others do, but not for good: it may cover the form's buttons in a small window. */
export const offer = {
  action: { event: 'InputLedger:CorrectMainAccount', label: 'Correct Main Account' },
  duration: 12_000,
} satisfies NotificationRequest;

/** Payments that took from the main account what the opening balance was without already. */
export function listCountedTwice(): LedgerEntry[] {
  return FinancialState.TRANSACTION.LIST.filter(({ inOpening }) => inOpening === 'twice');
}

/** Leaves them to the opening balance. */
export function correctMainAccount(service: LumetoService): void {
  // The first instalment comes first, as the server answers.
  for (const [id, rows] of groupBy(listCountedTwice().toReversed(), ({ id, dpa }) => dpa?.parentId ?? id!)) {
    const [{ ledger, name }] = rows;
    void changeLedger({
      take: rows,
      put: rows.map((row) => ({ ...row, inOpening: 'holds', optimistic: true })),
      send: () => service.edit({ id, tag: ledger as LedgerKind, updates: { inOpening: 'holds' } }),
      warn({ message, isLost }) {
        const title = isLost ? UNCONFIRMED : 'Main Account Not Corrected';
        const request = { eyebrow: 'Transaction', title, message: message || `${name} still counts there.`, tone: 'warning' } as const;
        EventBus.emit('Notification:Show', { ...request, ...offer });
      },
    });
  }
}
