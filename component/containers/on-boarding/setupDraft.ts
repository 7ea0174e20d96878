import { getStored, removeStored, tryStored } from '#core/state/storage';
import type { CardLists } from '#domain/config';
import { parseJson } from '#domain/json';
import type { Requisition } from './banks/requisition';

/** A bank that is being asked for consent on behalf of a card. */
export interface AwaitedConsent extends Requisition {
  institutionId: string;
  institutionName: string;
  cardName: string;
}

/** What has been answered so far, as it was entered. */
export interface SetupDraft {
  page: number;
  region: string;
  baseline: string;
  reserve: string;
  cards: CardLists;
  /** Card names by institution id. */
  links: Record<string, string>;
  consent: AwaitedConsent | null;
}

const prefix = 'onboarding.draft.';
const storageKey = () => `${prefix}${getStored('userId') ?? ''}`;

export const isSetupDraft = (key: string) => key.startsWith(prefix);

/**
 * Keeps the answers of a wizard that is closed midway. The server hears of them only with the last page, but a bank
 * that was linked by then stays linked: its card must not be lost. Each part of the wizard notes its own answers.
 */
export const setupDraft = {
  read(): Partial<SetupDraft> {
    return (parseJson(getStored(storageKey())) ?? {}) as Partial<SetupDraft>;
  },

  note(answers: Partial<SetupDraft>): void {
    tryStored(storageKey(), JSON.stringify({ ...setupDraft.read(), ...answers }));
  },

  clear(): void {
    removeStored(storageKey());
  },
};
