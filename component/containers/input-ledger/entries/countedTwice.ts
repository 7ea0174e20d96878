import { changeLedger } from '#core/ledger/changeLedger';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { groupBy } from '#domain/groupBy';
import type { LedgerEntry, LedgerKind } from '#domain/ledger/entry';

declare module '#core/eventBus' {
  interface Topics {
    'InputLedger:CorrectMainAccount': void;
  }
}

/** Payments that took from the main account what the opening balance was without already. */
export function listCountedTwice(): LedgerEntry[] {
  return FinancialState.TRANSACTION.LIST.filter(({ isCountedTwice }) => isCountedTwice);
}

/** Leaves them to the opening balance. */
export function correctMainAccount(service: LumetoService): void {
  // The first instalment comes first, as the server answers.
  for (const [id, rows] of groupBy(listCountedTwice().toReversed(), ({ id, dpa }) => dpa?.parentId ?? id!)) {
    const [{ ledger, name }] = rows;
    void changeLedger({
      take: rows,
      put: rows.map(({ isCountedTwice: _isCountedTwice, ...row }) => ({ ...row, isInOpening: true, optimistic: true })),
      send: () => service.edit({ id, tag: ledger as LedgerKind, updates: { isInOpening: true } }),
      warn: { title: 'Main Account Not Corrected', message: `${name} still counts there.` },
    });
  }
}
