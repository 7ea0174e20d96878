import { safeId } from '#domain/usage';
import { EventBus } from '../eventBus';

interface Reporter {
  capture(eventName: string, properties?: Record<string, unknown>): unknown;
  setContainer(name: string, properties?: Record<string, unknown>): void;
}

/** Where each topic of the bus takes the user, and what else it tells. */
export function reportNavigation({ capture, setContainer }: Reporter): void {
  EventBus.subscribe('InputLedger:OpenManual', () => setContainer('input_ledger', { source: 'toolbar' }));
  EventBus.subscribe('BankSync:OpenActivity', () => setContainer('bank_activity', { source: 'transactions' }));
  EventBus.subscribe('Bulk:OpenImport', () => {
    setContainer('csv_importer', { source: 'toolbar' });
    capture('csv_import_opened', { source: 'toolbar' });
  });
  EventBus.subscribe('Bulk:OpenEdit', () => setContainer('bulk_edit', { source: 'toolbar' }));
  EventBus.subscribe('MonthlyReport:OpenLatest', () => {
    setContainer('monthly_report', { source: 'toolbar' });
    capture('monthly_report_opened', { source: 'toolbar' });
  });
  EventBus.subscribe('RecentChanges:Open', () => setContainer('recent_changes'));
  EventBus.subscribe('Settings:OpenTab', ({ tab }) => {
    if (tab !== 'help') return;
    setContainer('help', { source: 'settings' });
    capture('help_article_opened', { source: 'settings' });
  });
  EventBus.subscribe('Docs:Open', ({ docsKey }) => {
    setContainer('docs_help_centre', { source: 'docs' });
    capture('help_article_opened', { article_id: safeId(docsKey), source: 'docs' });
  });
  EventBus.subscribe('Budget:NewBudgetRequested', () => setContainer('budgets', { source: 'toolbar' }));
  EventBus.subscribe('Loans:ToolbarAction', ({ action }) => setContainer('loans', { action_id: safeId(action), source: 'toolbar' }));
  EventBus.subscribe('ProductTour:Start', () => setContainer('product_tour'));
}
