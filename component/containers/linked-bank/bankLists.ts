import type { LumetoService } from '#core/service/lumetoService';
import { applyBanksPayload } from '#core/state/bankConnections';
import { readFresh } from '#core/state/fresh';
import { UserState } from '#core/state/userState';
import { bankConnectionLimit, type BanksPayload } from '#domain/banks';

/** Banks that are linked or wait for approval take a place; lost ones don't. */
export function isBankLimitReached(): boolean {
  const { CONNECTED, PENDING } = UserState.BANKS;
  return CONNECTED.length + PENDING.length >= bankConnectionLimit;
}

/** Reads the user's banks into their store, from the kept reply unless something is under way. Answers the reply as it came. */
export async function refreshBankState(
  service: LumetoService,
  { bypassCache = UserState.BANKS.PENDING.length > 0 } = {},
): Promise<BanksPayload> {
  const reply = (await readFresh(['banks'], () => service.getBanks({ bypassCache }))) as BanksPayload;
  if (reply?.success === true) applyBanksPayload(reply);
  return reply;
}
