import type { GrantedAccount } from '../aggregator';
import { toAccount, type Balance, type Transaction } from './records';

export interface EnableAccount {
  /** Missing where nothing can be read. */
  uid?: string | null;
  account_id?: { iban?: string | null; other?: { identification: string } | null } | null;
  identification_hash: string;
  currency: string;
  /** The owner's. */
  name?: string | null;
  details?: string | null;
  product?: string | null;
}

export interface EnableBalance {
  balance_amount: Balance['balanceAmount'];
  balance_type: string;
}

export interface EnablePayment {
  status: string;
  entry_reference?: string | null;
  transaction_amount: { amount: string; currency: string };
  credit_debit_indicator?: 'CRDT' | 'DBIT' | null;
  booking_date?: string | null;
  value_date?: string | null;
  transaction_date?: string | null;
  creditor?: { name?: string | null } | null;
  debtor?: { name?: string | null } | null;
  remittance_information?: string[] | null;
  note?: string | null;
}

/** None where nothing can be read. */
export function toGranted({ uid, account_id: number, ...account }: EnableAccount, ownCurrency: string): GrantedAccount[] {
  const { identification_hash: hash, currency, name, details, product } = account;
  if (!uid) return [];
  const known = {
    iban: number?.iban,
    bban: number?.other?.identification,
    resourceId: hash,
    ownerName: name,
    displayName: details,
    product,
  };
  // An account for several currencies shows those of its owner's country.
  return [toAccount(uid, { ...known, currency: !currency || currency === 'XXX' ? ownCurrency : currency })];
}

const BALANCE_TYPES: Record<string, string> = {
  ITBD: 'interimBooked',
  CLBD: 'closingBooked',
  XPCD: 'expected',
  INFO: 'information',
  ITAV: 'interimAvailable',
  CLAV: 'closingAvailable',
  OPBD: 'openingBooked',
};

export function toBalance({ balance_amount: balanceAmount, balance_type: type }: EnableBalance): Balance {
  return { balanceAmount, balanceType: BALANCE_TYPES[type] ?? '' };
}

/** In the shape that GoCardless has for it. Amounts mostly come without a sign. */
export function toTransaction(payment: EnablePayment): Transaction {
  const { amount, currency } = payment.transaction_amount;
  const sign = { DBIT: '-', CRDT: '' }[payment.credit_debit_indicator as string];
  return {
    transactionId: payment.entry_reference ?? null,
    transactionAmount: { amount: sign === undefined ? amount : sign + amount.replace('-', ''), currency },
    bookingDate: payment.booking_date ?? null,
    valueDate: payment.transaction_date ?? payment.value_date ?? null,
    creditorName: payment.creditor?.name ?? null,
    debtorName: payment.debtor?.name ?? null,
    // Nordea says everything twice.
    remittanceInformationUnstructuredArray: [...new Set(payment.remittance_information)],
    additionalInformation: payment.note ?? null,
  };
}
