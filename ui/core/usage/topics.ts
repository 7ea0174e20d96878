import { isRecord } from '#domain/json';
import { safeId } from '#domain/usage';
import { EventBus } from '../eventBus';

interface Reporter {
  capture(eventName: string, properties?: Record<string, unknown>): unknown;
  setContainer(name: string, properties?: Record<string, unknown>): void;
}

/** Where each topic of the bus takes the user, and what else it tells. */
export function reportNavigation({ capture, setContainer }: Reporter): void {
  const moves: Record<string, (payload: Record<string, unknown>) => void> = {
    'InputLedger:OpenManual': () => setContainer('input_ledger', { source: 'toolbar' }),
    'BankSync:OpenActivity': () => setContainer('bank_activity', { source: 'transactions' }),
    'Bulk:OpenImport'() {
      setContainer('csv_importer', { source: 'toolbar' });
      capture('csv_import_opened', { source: 'toolbar' });
    },
    'Bulk:OpenEdit': () => setContainer('bulk_edit', { source: 'toolbar' }),
    'MonthlyReport:OpenLatest'() {
      setContainer('monthly_report', { source: 'toolbar' });
      capture('monthly_report_opened', { source: 'toolbar' });
    },
    'RecentChanges:Open': () => setContainer('recent_changes'),
    'Settings:OpenTab'({ tab }) {
      if (tab !== 'help') return;
      setContainer('help', { source: 'settings' });
      capture('help_article_opened', { source: 'settings' });
    },
    'Docs:Open'({ docsKey }) {
      setContainer('docs_help_centre', { source: 'docs' });
      capture('help_article_opened', { article_id: safeId(docsKey), source: 'docs' });
    },
    'Budget:NewBudgetRequested': () => setContainer('budgets', { source: 'toolbar' }),
    'Loans:ToolbarAction': ({ action }) => setContainer('loans', { action_id: safeId(action), source: 'toolbar' }),
    'ProductTour:Start': () => setContainer('product_tour'),
  };
  for (const [topic, report] of Object.entries(moves))
    EventBus.subscribe(topic, (payload: unknown) => report(isRecord(payload) ? payload : {}));
}
