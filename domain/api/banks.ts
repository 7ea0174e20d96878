import type { BankAccount, BankLists, RecoveryChoice } from '../banks';
import { form, type RouteTable } from './route';

/** Without its id a connection is found by bank and name, if they leave no doubt. */
interface ChosenConnection {
  connectionId?: string;
  bank?: string;
  name?: string;
}

/** The changes of an account come one at a time; what becomes of missed activity is said for the whole connection. */
type AccountChange = Partial<Pick<BankAccount, 'configuredCard' | 'timezone' | 'autoSyncEnabled' | 'autoImportEnabled'>> & {
  connectionId?: string;
  recoveryChoice?: RecoveryChoice;
  /** Records whose forms hold something: they aren't added by themselves. */
  inHand?: string[];
};

/** Linked banks and their accounts; `bankReview.ts` has what they report. */
export const banks = {
  /** The region counts until the user has one on the server, during the first set-up. */
  'GET /goCardless/institutions': {
    query: form<{ region?: string }>(),
    /** The note says what these banks are, where it isn't plain. */
    answers: form<{ supported: boolean; institutions: { label: string; value: string }[]; note?: string }>(),
  },
  'GET /goCardless/getBanks': {
    answers: form<BankLists>(),
    signedBy: ['banks', 'bankConnectionIdentityV1'],
    keptAs: 'gocardless.banks',
  },
  /** A bank that is down answers with the status "failed" and an error. */
  'POST /goCardless/createRequisition': {
    body: form<{ bank: string; name: string; region?: string | null; connectionId?: string }>(),
    answers: form<{ status: string; connectionId: string; link: string; copyLink?: string; error?: unknown }>(),
  },
  'POST /goCardless/cancel': { body: form<ChosenConnection>() },
  'POST /goCardless/revoke': { body: form<ChosenConnection>() },
  'GET /goCardless/events/bank-connections': { isDirect: true },
  'POST /goCardless/transactions': { isUnserved: true },

  'GET /api/bank-sync/status': { query: form<{ groupSettlements?: true }>(), answers: form<{ accounts: BankAccount[] }>() },
  'POST /api/bank-sync/accounts/{accountId}': { body: form<AccountChange>(), answers: form<{ account: BankAccount }>() },
} satisfies RouteTable;
