import { compactKey } from '../merchants';
import { britainAndIreland } from './britainAndIreland';
import { europe } from './europe';
import { farther } from './farther';
import type { ByCategory } from './merchantList';
import { worldwide } from './worldwide';

export const regionalMerchants: Record<string, ByCategory> = { ...britainAndIreland, ...europe, ...farther };

/** What people file a merchant of just that name under: in the region, else wherever there is one. */
export function usualCategory(name: string, region: string): string | undefined {
  // Many write "and" out.
  const typed = compactKey(name.replace(/ and /i, '&'));
  const lists = [regionalMerchants[region] ?? {}, worldwide, ...Object.values(regionalMerchants)];
  const isNamed = (merchants: string) => merchants.split(/, |\|/).some((known) => compactKey(known) === typed);
  return lists.flatMap((list) => Object.entries(list)).find(([, merchants]) => isNamed(merchants))?.[0];
}
