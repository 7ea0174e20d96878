import { accounts } from './accounts/accounts';
import { onboarding } from './accounts/onboarding';
import { activity } from './activity/activityLog';
import { bankReview } from './bankReview/bankReview';
import { banks } from './banks/banks';
import { brokerage } from './brokerage/brokerage';
import { brokerageLinks } from './brokerage/linkRoutes';
import { bulkImport } from './bulkImport/bulkImport';
import { config } from './config/config';
import { consentPages } from './consent/page';
import type { Field } from './core/context';
import { bugReports } from './feedback/bugReports';
import { reviews } from './feedback/reviews';
import { documentation } from './guidance/guides/documentation';
import { productTour } from './guidance/productTour/productTour';
import { releaseNotes } from './guidance/releaseNotes/releaseNotes';
import { termsPage } from './guidance/termsPage';
import { ledger } from './ledger/ledger';
import { merchantCatalogue } from './merchants/merchantCatalogue';
import { merchantMap } from './merchants/merchantMap';
import { notifications } from './notifications/notifications';
import { budgets } from './planning/budgets';
import { cards } from './ledger/cards';
import { filterPresets } from './ledger/filterPresets';
import { loans } from './planning/loans/loans';
import { sinkingFunds } from './planning/sinkingFunds';
import { monthlyReports } from './reports/monthlyReports';
import { usage } from './usage/usage';

/** Everything the server offers. */
export const fields: readonly Field[] = [
  accounts,
  onboarding,
  activity,
  config,
  cards,
  notifications,
  merchantMap,
  merchantCatalogue,
  filterPresets,
  budgets,
  sinkingFunds,
  ledger,
  loans,
  brokerage,
  brokerageLinks,
  banks,
  bankReview,
  bulkImport,
  monthlyReports,
  consentPages,
  releaseNotes,
  documentation,
  termsPage,
  productTour,
  usage,
  reviews,
  bugReports,
];
