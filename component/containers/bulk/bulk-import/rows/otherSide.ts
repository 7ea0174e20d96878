import { wordsOf } from '#domain/ledger/bankPayments';
import { getConnectionTargets } from '../session/connections';
import type { CsvHeader, ImportSession } from '../session/importSession';
import { getVisibleHeaders } from '../session/items';

const columnNamed = (...names: string[]) => new RegExp(`^(?:name )?(?:${names.join('|')})(?: (?:r|in|name))?$`);
const payers = columnNamed(
  ...['payer', 'sender', 'debtor', 'source', 'zahlungspflichtiger?', 'auftraggeber', 'absender', 'donneur d ?ordre'],
  ...['ordenante', 'ordinante', 'opdrachtgever', 'nadawca', 'avsandare', 'afsender', 'avsender'],
);
const payees = columnNamed(
  ...['payee', 'recipient', 'beneficiary', 'creditor', 'target', 'zahlungsempfanger', 'empfanger', 'begunstigter', 'beneficiaire'],
  ...['beneficiario', 'begunstigde', 'ontvanger', 'odbiorca', 'mottagare', 'modtager', 'mottaker'],
);

/** Some banks name payer and payee in two columns. The user is always one of them, and the merchant the other. */
export interface OtherSide {
  header: CsvHeader;
  /** Names who paid the user; otherwise, whom the user has paid. */
  isPayer: boolean;
}

/** The column beside the one with the line to Merchant. */
export function findOtherSide(session: ImportSession, merchants: CsvHeader | null): OtherSide | null {
  if (!merchants || !getConnectionTargets(session, merchants.id).includes('merchant')) return null;
  const isNamed = (names: RegExp, { label }: CsvHeader) => names.test(wordsOf(label).join(' '));
  const isPayer = isNamed(payees, merchants);
  if (!isPayer && !isNamed(payers, merchants)) return null;
  const others = getVisibleHeaders(session).filter((header) => isNamed(isPayer ? payers : payees, header));
  return others.length === 1 ? { header: others[0], isPayer } : null;
}
