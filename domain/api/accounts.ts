import type { CardLists } from '../config';
import type { AccountProfile, SignedIn } from '../session';
import { form, type RouteTable } from './route';

/** Whoever remembers the device signs in without a password; the cookie is the proof. */
interface SignIn {
  email?: string;
  password?: string;
  isTrustedDevice?: boolean;
  isTrustedCookieResume?: boolean;
  username?: string | null;
  userId?: string | number | null;
  hwid: string;
}

interface CodeRequest {
  email: string;
  /** Without a mail server, or when the mail failed; the message then says what to do. */
  isCodeMailed?: false;
}

interface AddressProof extends CodeRequest {
  emailVerified: boolean;
  requiresEmailVerification: boolean;
}

interface FirstSetUp {
  region: string;
  /** Texts with exactly two decimals, so that no amount passes through a rounded number. */
  baseline: string;
  reserve: string;
  year: number;
  cards: CardLists;
  bankMappings: { accountId: string; card: string }[];
}

export const accounts = {
  'POST /auth': { body: form<SignIn>(), answers: form<SignedIn>() },
  'POST /create': {
    body: form<{ username: string; password: string; email: string; hwid: string }>(),
    answers: form<SignedIn | (CodeRequest & { requiresEmailVerification: true })>(),
  },
  'POST /delete/logout': { body: form<{ hwid: string }>() },

  'POST /verify-email': { body: form<{ email: string; code: string }>(), answers: form<{ email: string; emailVerified: true }>() },
  'POST /verify-email/resend': { body: form<{ email: string }>(), answers: form<CodeRequest & { emailVerified?: true }>() },
  'POST /forgot-password': { body: form<{ email: string }>(), answers: form<CodeRequest>() },
  'POST /forgot-password/verify': { body: form<{ email: string; code: string }>(), answers: form<{ email: string }>() },
  'POST /reset-password': { body: form<{ email: string; code: string; password: string }>() },

  'GET /account': { answers: form<SignedIn & AccountProfile>() },
  'POST /account': {
    body: form<{
      username: string;
      email: string;
      currentPassword: string;
      newPassword: string;
      before?: { username: string; email: string };
    }>(),
    answers: form<AccountProfile>(),
  },
  'POST /account/email-verification': { body: form<{ email: string }>(), answers: form<AddressProof>() },
  'POST /account/email-verification/verify': { body: form<{ email: string; code: string }>(), answers: form<AddressProof>() },
  'POST /account/delete': {
    body: form<{ confirmation: string; currentPassword: string }>(),
    answers: form<{ accountDeletionPending?: true; deletionReceiptToken?: string }>(),
  },
  'POST /account/deletion-status': { body: form<{ deletionReceiptToken: string }>() },

  'POST /onboarded': { body: form<FirstSetUp>(), answers: form<SignedIn>() },
  'POST /intro/seen': {},

  'GET /api/events': { isDirect: true },
} satisfies RouteTable;
