import { restEasyMovementLabel } from '#domain/ledger/entry';
import { bankImportDetail, bankImportRowPresentation } from './bankImport';
import { brokerageDetailRows, brokerageDetails, brokeragePurchaseHistory, brokeragePurchases } from './brokerageDetails';
import { emptyFilterState, emptyPeriodState, emptyPeriodTitle } from './emptyStates';
import { dpaHover, sinkingFund } from './fundAndDpaBadges';
import { groupChildRow, groupIndicator, normaliseGroupItem, transactionGroupRow } from './groupRow';
import { creditCardIcon, merchantIcons, resolvedMerchantHash, restEasyIcon } from './icons';
import { creditOutstandingCard, creditOutstandingEmpty, dpa } from './entryTemplates';
import { LoanPaymentRowTemplates, type LoanPaymentRow } from './loanPaymentRowTemplates';
import { creditLabels, creditMovementIndicator, creditRow, restEasyMovementIndicator, restEasyRow } from './movementRows';
import { detailLabel, viewDetails } from './rowParts';
import {
  subscriptionActionButton,
  subscriptionActions,
  subscriptionIndicator,
  subscriptionMenuActions,
  subscriptionPopupActions,
  trackSubscriptionButtons,
} from './subscriptionBadge';
import { daily, month } from './totalRows';
import { deleteButton, editButton, formatWebsite, labels, reportButton, transactRow } from './transactionRow';

/** The markup of the ledger list and of everything that looks like it: data in, markup out. */
export const TransactionRowTemplates = {
  transactRow,
  creditRow,
  restEasyRow,
  loanPaymentRow: (entry: LoanPaymentRow) =>
    LoanPaymentRowTemplates.row(entry, { detailLabel, viewDetails, bankImportRowPresentation, bankImportDetail }),
  transactionGroupRow,
  normaliseGroupItem,
  groupChildRow,
  groupIndicator,
  daily,
  month,
  emptyFilterState,
  emptyPeriodTitle,
  emptyPeriodState,
  resolvedMerchantHash,
  merchantIcons,
  creditCardIcon,
  creditMovementIndicator,
  restEasyMovementLabel,
  restEasyMovementIndicator,
  restEasyIcon,
  viewDetails,
  editButton,
  deleteButton,
  reportButton,
  labels,
  creditLabels,
  detailLabel,
  formatWebsite,
  bankImportRowPresentation,
  bankImportDetail,
  creditOutstandingCard,
  creditOutstandingEmpty,
  subscriptionIndicator,
  subscriptionActions,
  subscriptionPopupActions,
  subscriptionMenuActions,
  trackSubscriptionButtons,
  subscriptionActionButton,
  sinkingFund,
  dpaHover,
  dpa,
  brokerageDetails,
  brokerageDetailRows,
  brokeragePurchases,
  brokeragePurchaseHistory,
};
