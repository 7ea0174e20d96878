import type { FoundMerchant, MerchantRecord } from '../merchants';
import { form, type RouteTable } from './route';

/** Other regions are searched too when `includeOtherRegions` asks for it, and then their limits hold. */
export interface MerchantLookup {
  includeOtherRegions?: true;
  primaryLimit?: number;
  /** How many other regions. */
  otherRegionLimit?: number;
  /** How many merchants of each. */
  otherRegionSuggestionLimit?: number;
  region: string;
  q: string;
  limit: number;
  /** Takes the place of the one region. */
  regions?: string[];
}

export const merchants = {
  'GET /api/merchant-icons/map': {
    answers: form<{ merchantMap: Record<string, MerchantRecord> }>(),
    signedBy: ['merchantMap'],
    keptAs: 'bootstrap.merchantMap',
  },
  /** The answer has one field for each row found; their names mean nothing, their order does. */
  'POST /search/lookup': { isQuery: true, body: form<MerchantLookup>(), answers: form<Record<number, FoundMerchant>>() },
  'POST /merchant-icons/report': { body: form<{ name: string; region: string; image_hash: string; reason: string }>() },
} satisfies RouteTable;
