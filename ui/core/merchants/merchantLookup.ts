import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { MerchantLookup } from '#domain/api/merchants';
import type { FoundMerchant } from '#domain/merchants';
import { findLocalMerchant } from './localMerchants';
import { groupSuggestions, MERCHANT_SUGGESTION_LIMITS, mergeSuggestions, type SuggestionLimits } from './merchantSuggestions';
import { findUserMerchants, type MerchantSuggestion } from './ownMerchants';

export interface LookupScope {
  region: string;
  /** Rows of a flat list. */
  limit?: number;
  /** Offers merchants in groups: the region's, the user's own, those of other regions. */
  includeOtherRegions?: boolean;
  /** Searched in place of the one region. */
  regions?: string[];
  groupLimits?: Partial<SuggestionLimits>;
}

const usualLimit = 6;

/** Finds merchants whose names begin with what was typed. Without an answer, the user's own have to do. */
export async function lookUpMerchants(service: LumetoService, typed: string, scope: LookupScope): Promise<MerchantSuggestion[]> {
  const { region, limit = usualLimit, includeOtherRegions = true, regions = [], groupLimits } = scope;
  const limits = { ...MERCHANT_SUGGESTION_LIMITS, ...groupLimits };
  const ownMerchants = () => findUserMerchants(typed, includeOtherRegions ? limits.primaryLimit : limit, region);
  // A user who wants no icons sends nobody the names of their merchants.
  if (!UserState.INTERFACE.MERCHANT_ICON) return ownMerchants();

  const { primaryLimit, primaryFallbackLimit, historyLimit, otherRegionLimit, otherRegionSuggestionLimit } = limits;
  const query: MerchantLookup = {
    ...(includeOtherRegions && {
      includeOtherRegions,
      primaryLimit: Math.max(1, primaryLimit, primaryFallbackLimit) + historyLimit,
      otherRegionLimit,
      otherRegionSuggestionLimit,
    }),
    region,
    q: typed,
    limit,
    ...(regions.length > 0 && { regions }),
  };
  const reply = await service.merchantLookUp(query).catch(() => null);
  if (!reply?.success) return ownMerchants();
  const found = Object.values(reply).filter((field) => isFoundMerchant(field));
  const suggestions = includeOtherRegions ? groupSuggestions(typed, found, region, limits) : mergeSuggestions(typed, found, region, limit);
  return suggestions.map(withLocalChoices);
}

/** The user may know a merchant from elsewhere: what they chose there is better than nothing. */
function withLocalChoices(suggestion: MerchantSuggestion): MerchantSuggestion {
  if (suggestion.card && suggestion.category && suggestion.hash) return suggestion;
  const known = findLocalMerchant(suggestion.name, suggestion.region) ?? {};
  return {
    ...suggestion,
    hash: suggestion.hash || known.hash || '',
    category: suggestion.category || known.category || '',
    card: suggestion.card || known.card || '',
  };
}

function isFoundMerchant(field: unknown): field is FoundMerchant {
  const row = field as Partial<FoundMerchant> | null;
  return typeof row === 'object' && typeof row?.name === 'string' && row.name.trim() !== '' && typeof row.region === 'string';
}
