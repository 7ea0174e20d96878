import { institutions } from '#domain/institutions';
import { Endpoints } from '../service/endpoints';

/** The banks whose logo is known, each as its display name with id and logo address. */
export const BANK_INSTITUTIONS: readonly Record<string, { id: string; logo: string }>[] = institutions.map(({ name, id, logo }) => ({
  [name]: { id, logo: Endpoints.BANK_LOGO(logo) },
}));

export function findInstitutionLogo(id: string): string {
  const institution = institutions.find((known) => known.id === id);
  return institution ? Endpoints.BANK_LOGO(institution.logo) : '';
}

/** Words that tell no bank from another. */
const BANK_NAME_STOP_WORDS = new Set(
  'account bank banking building business card cards commercial corporate credit limited money newday of online payment payments personal plc services sort starts society the uk with'.split(
    ' ',
  ),
);

const BANK_LOGO_MIN_KEY_LENGTH = 4;

interface BankNameKeys {
  fullKey: string;
  compactFullKey: string;
  compactKey: string;
}

function bankLogoKeys(name: string): BankNameKeys {
  const fullKey = name
    .toLowerCase()
    .replaceAll('&', ' and ')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
  const telling = fullKey.split(' ').filter((word) => !BANK_NAME_STOP_WORDS.has(word));
  return { fullKey, compactFullKey: fullKey.replaceAll(' ', ''), compactKey: telling.join('') };
}

const BANK_LOGO_INDEX = institutions
  .map(({ name, logo }) => ({ ...bankLogoKeys(name), logo: Endpoints.BANK_LOGO(logo) }))
  .filter(({ compactKey }) => compactKey.length >= BANK_LOGO_MIN_KEY_LENGTH);

/** The logo of the bank that a card's or account's name speaks of; empty when none is near enough. */
export function findBankLogo(name: string): string {
  const keys = bankLogoKeys(String(name ?? ''));
  if (keys.compactKey.length < BANK_LOGO_MIN_KEY_LENGTH) return '';
  let best = { score: 0, logo: '' };
  for (const row of BANK_LOGO_INDEX) {
    const score = matchScore(keys, row);
    if (score > best.score) best = { score, logo: row.logo };
  }
  return best.logo;
}

function matchScore(name: BankNameKeys, row: BankNameKeys): number {
  const isCandidate =
    name.compactKey.includes(row.compactKey) ||
    row.compactKey.includes(name.compactKey) ||
    name.compactFullKey.includes(row.compactKey) ||
    row.compactFullKey.includes(name.compactKey);
  if (!isCandidate) return 0;
  return row.compactKey.length + (row.compactKey === name.compactKey ? 1000 : 0) + (row.fullKey === name.fullKey ? 500 : 0);
}
