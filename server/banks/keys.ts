import { isNamed } from '#server/consent/realServices';

/** What an aggregator gives its customer to sign in with. */
export interface BankKeys {
  service: 'GoCardless' | 'Enable Banking';
  id: string;
  /** Of Enable Banking a private key, as PEM. */
  key: string;
}

const ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const PRIVATE_KEY = /-----BEGIN ((?:RSA )?PRIVATE KEY)-----([^-]+)-----END/;

/** Finds id and key in whatever they were copied with: two lines, or the file that the aggregator offers. */
export function findBankKeys(text: string): BankKeys | null {
  const [, kind, lines = ''] = PRIVATE_KEY.exec(text) ?? [];
  const words = text.match(/[\w-]{36,}/g) ?? [];
  const id = words.find((word) => ID.test(word));
  if (!id) return null;
  if (kind) {
    // A variable has lost the ends of its lines, or spells them.
    const body = lines.replaceAll(/\\n|\s/g, '').match(/.{1,64}/g) ?? [];
    return { service: 'Enable Banking', id, key: [`-----BEGIN ${kind}-----`, ...body, `-----END ${kind}-----`, ''].join('\n') };
  }
  const key = words.find((word) => !ID.test(word));
  return key ? { service: 'GoCardless', id, key } : null;
}

/** Enable Banking names its file by the id, which stands nowhere else: under another name the file is found, and of no use. */
export const bankKeyPlace = {
  variable: 'LUMETO_BANK_KEYS',
  chooseFile: (names: readonly string[]) =>
    names.find((name) => isNamed(name, 'bank-keys') || (name.includes('.pem') && ID.test(name.slice(0, 36)))) ??
    names.find((name) => name.endsWith('.pem')),
  find: (text: string, fileName: string) => findBankKeys(`${fileName}\n${text}`),
};
