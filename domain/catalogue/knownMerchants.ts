import { merchantKeys } from '../merchants';
import { britainAndIreland } from './britainAndIreland';
import { europe } from './europe';
import { farther } from './farther';
import type { ByCategory } from './merchantList';
import { worldwide } from './worldwide';

export interface KnownMerchant {
  name: string;
  category: string;
  /** Forms under which it is found: of its name and of every other name. */
  keys: readonly string[];
}

const regional: Record<string, ByCategory> = { ...britainAndIreland, ...europe, ...farther };
export const regions = Object.keys(regional);

const keyOf = (region: string) => region.trim().toLowerCase();
const lists = new Map([['', worldwide], ...Object.entries(regional).map(([region, list]) => [keyOf(region), list] as const)]);
const read = new Map<string, readonly KnownMerchant[]>();

/** Those of one region alone; without one, those that every region knows. */
export function merchantsOf(region = ''): readonly KnownMerchant[] {
  const key = keyOf(region);
  if (!read.has(key)) read.set(key, readList(lists.get(key) ?? {}));
  return read.get(key)!;
}

function readList(merchants: ByCategory): KnownMerchant[] {
  return Object.entries(merchants).flatMap(([category, list]) =>
    list.split(', ').map((entry) => {
      const names = entry.split('|');
      const keys = names.flatMap(spellings).flatMap(merchantKeys);
      return { name: names[0], category, keys: [...new Set(keys)] };
    }),
  );
}

/** Few people type an accent, and many write "and" out. */
function spellings(name: string): string[] {
  return [name, name.normalize('NFD').replace(/\p{M}/gu, ''), name.replaceAll('&', ' and ')];
}
