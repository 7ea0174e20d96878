import { currencies } from './currencies';

/** What people and banks write beside the usual signs. */
const OTHER_SIGNS: Record<string, readonly string[]> = {
  CHF: ['Fr'],
  CNY: ['元'],
  CUP: ['$'],
  INR: ['Rs'],
  JPY: ['円'],
  KRW: ['원'],
  MUR: ['Rs'],
  PKR: ['Rs'],
  RWF: ['RF'],
  SCR: ['Rs', 'SR'],
  XOF: ['FCFA'],
  ZMW: ['K'],
};

const signs = new Map<string, Set<string>>();
for (const { CODE, SYMBOL } of Object.values(currencies)) {
  const known = signs.get(CODE) ?? new Set([CODE, ...(OTHER_SIGNS[CODE] ?? [])]);
  // At home "C$" is "$", and what goes abroad says "US$" or "CN¥".
  const [short] = /\p{Sc}/u.exec(SYMBOL) ?? [];
  for (const sign of short ? [SYMBOL, short, CODE.slice(0, 2) + short] : [SYMBOL]) known.add(sign);
  signs.set(CODE, known);
}

/** All that means a currency where it is at home. */
export const signsAtHome = (code: string): readonly string[] => [...(signs.get(code) ?? [code])];
