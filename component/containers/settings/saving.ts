import { LOST } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import type { ApiReply } from '#domain/reply';
import type { SettingsDraft } from './settingsDraft';

interface SaveRefusal {
  message: string;
  /** The setting that is at fault, as the server calls it, or "cards". */
  setting: string;
  /** The server may have it all the same. */
  isLost?: boolean;
}

const noReason = 'Your changes are still here, so you can try again.';

/** Sends one part; null when the server has it. */
async function send(setting: string, request: () => Promise<ApiReply>, noteSaved: () => void): Promise<SaveRefusal | null> {
  try {
    const reply = await request();
    if (reply.success !== true) return { message: reply.message || noReason, setting: String(reply.code ?? setting) };
    noteSaved();
    return null;
  } catch {
    return { message: LOST, setting, isLost: true };
  }
}

/** Saves what was edited, and answers with what the server would not take: that alone is unsaved afterwards. */
export async function saveDraft(service: LumetoService, draft: SettingsDraft): Promise<SaveRefusal[]> {
  const { changedSettings, changedCards, savedSettings, savedCards } = draft;
  const outcomes = await Promise.all([
    changedSettings &&
      send(
        '',
        () => service.insert({ feature_flag: changedSettings, before: savedSettings }, 'config'),
        () => draft.noteSavedSettings(changedSettings),
      ),
    changedCards &&
      send(
        'cards',
        () => service.insert({ cards: changedCards, before: savedCards }, 'card'),
        () => draft.noteSavedCards(changedCards),
      ),
  ]);
  return outcomes.filter((refusal) => refusal !== null);
}
