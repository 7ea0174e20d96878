import { html, type Markup, type MarkupValue } from '#core/markup';
import type { BankImportBadge, LedgerEntry } from '#domain/ledger/entry';
import { loanPaymentParts } from '#domain/ledger/filters';
import { productLogo } from './icons';
import { money, nothing, type RowIdentity } from './rowData';
import { deleteMenuButton, editMenuButton, indicator as movementIndicator, listRow, rowAttributes, type RowMarkup } from './rowParts';

export type LoanPaymentRow = Partial<LedgerEntry> & RowIdentity & { amount: number; date: string };

/** What the payment row borrows from the other rows. */
interface SharedTemplates {
  detailLabel: (label: MarkupValue, value: MarkupValue, classes?: string) => Markup;
  viewDetails: (index: string) => Markup;
  bankImportRowPresentation: (badge?: BankImportBadge) => { className: string; dataAttribute: Markup };
  bankImportDetail: (badge?: BankImportBadge) => Markup;
}

interface PaymentAmounts {
  amountNum: number;
  overpaymentNum: number;
  scheduledNum: number;
}

export class LoanPaymentRowTemplates {
  static indicator(): Markup {
    return movementIndicator('is-loan-payment', 'LOAN', 'Ledger type', 'Loan payment');
  }

  static icon(): Markup {
    return productLogo('Loan payment', 'loanPaymentIcon');
  }

  /** Lines that only editing shows are there from the start, so that it can reveal them in place. */
  static paymentBreakdown({ amountNum, overpaymentNum, scheduledNum }: PaymentAmounts, { detailLabel }: SharedTemplates): Markup {
    const shownIf = (isShown: boolean): string => (isShown ? '' : ' loanPaymentEditOnly');
    const hasOverpayment = overpaymentNum > 0;
    return html`${[
      detailLabel('Total paid', money(amountNum), 'loanPaymentTotal loanPaymentEditOnly'),
      hasOverpayment && scheduledNum === 0 ? detailLabel('Payment type', 'Standalone overpayment', 'loanPaymentType') : nothing,
      detailLabel('Repayment', money(scheduledNum), `loanPaymentScheduled${shownIf(hasOverpayment && scheduledNum > 0)}`),
      detailLabel('Overpayment', money(overpaymentNum), `editOverpayment${shownIf(hasOverpayment)}`),
    ]}`;
  }

  static row(entry: LoanPaymentRow, templates: SharedTemplates): RowMarkup {
    const { index, displayIndex = index, date, id, loanId, bankImport, isArchived = false, isLoanLifecycleUnavailable = false } = entry;
    const { total, scheduled, overpayment } = loanPaymentParts(entry);
    const name = entry.name || 'Loan';
    const isBankLinked = isLinkedToBank(entry);
    const imports = templates.bankImportRowPresentation(bankImport);
    const payment = { amount: total, date, name, flow: 'LoanRepay', db_id: id, loan_id: loanId };
    const editing = {
      ...payment,
      index,
      scheduled_amount: scheduled,
      overpayment_amount: overpayment,
      bank_linked: isBankLinked,
      loan_archived: isArchived,
    };
    const canChange = !entry.optimistic && !isLoanLifecycleUnavailable;
    const { detailLabel } = templates;
    const method = methodText(entry.paymentRail, isBankLinked);
    const status = isArchived ? 'Finished · Archived' : isLoanLifecycleUnavailable ? 'Loan details unavailable · Read only' : '';
    return listRow({
      index,
      displayIndex,
      classes: ` loanPaymentTransactionRow${imports.className}`,
      attributes: [rowAttributes({ date, amount: total, name, index }), imports.dataAttribute],
      icon: LoanPaymentRowTemplates.icon(),
      name,
      caption: 'Loan payment',
      amountClasses: ' loanPaymentAmount',
      badges: LoanPaymentRowTemplates.indicator(),
      amount: `- ${money(total)}`,
      menu: () => [templates.viewDetails(index), canChange ? [editMenuButton(editing), deleteMenuButton(payment)] : nothing],
      details: () => [
        detailLabel('Ledger', 'Loan', 'editLedger'),
        detailLabel('Loan', `${name} · #${loanId ?? ''}`, 'editLoan'),
        LoanPaymentRowTemplates.paymentBreakdown({ amountNum: total, overpaymentNum: overpayment, scheduledNum: scheduled }, templates),
        detailLabel('Date', date, 'editDate'),
        detailLabel('Source', isBankLinked ? 'Bank sync' : 'Manual entry', 'loanPaymentSource'),
        method ? detailLabel('Method', method, 'loanPaymentRail') : nothing,
        status ? detailLabel('Status', status, 'loanPaymentStatus') : nothing,
        templates.bankImportDetail(bankImport),
      ],
    });
  }
}

/** Its total and its day are the bank's. */
export function isLinkedToBank({ bankImport, lumetoBankTransaction, source }: Partial<LedgerEntry>): boolean {
  return Boolean(bankImport?.bankImportId || lumetoBankTransaction?.bankImportId) || String(source ?? '').toLowerCase() === 'bank_sync';
}

/** "Direct Debit" for direct_debit; empty when nobody recorded one. */
function methodText(paymentRail: string | undefined, isBankLinked: boolean): string {
  const rail = (paymentRail || 'unknown').toLowerCase();
  if (!isBankLinked && (rail === 'manual' || rail === 'unknown')) return '';
  return rail.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());
}
