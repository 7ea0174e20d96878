import { UserState } from '#core/state/userState';
import { INTERFACE_SWITCHES, mergeSettings, type CardLists, type UserConfig } from '#domain/config';
import { isSame, mergeGroups } from '#domain/merge';
import { keepProtectedCategory } from './categories/protectedCategories';

const notificationChoices = ['deviceNotifications', 'deviceNewTransactions', 'newTransactions', 'monthlyReportEmail'] as const;
/** These are on unless somebody switched them off; all others the other way round. */
const onAtFirst: readonly string[] = ['Tooltips', 'monthlyReportEmail'];

/** The settings that wait for Save. */
type SettingsPart = Required<Pick<UserConfig, 'region' | 'interface' | 'notifications' | 'spendingBuckets' | 'catIncome'>>;

function readSwitches<Name extends string>(names: readonly Name[], given: Partial<Record<Name, boolean>> = {}): Record<Name, boolean> {
  const states = names.map((name) => [name, onAtFirst.includes(name) ? given[name] !== false : given[name] === true]);
  return Object.fromEntries(states);
}

function readSettings({ region, interface: shown, notifications, spendingBuckets, catIncome }: UserConfig): SettingsPart {
  return {
    region: region ?? '',
    interface: readSwitches(INTERFACE_SWITCHES, shown),
    notifications: readSwitches(notificationChoices, notifications),
    spendingBuckets: keepProtectedCategory(spendingBuckets),
    catIncome: [...(catIncome ?? [])],
  };
}

function readCards({ CREDIT, DEBIT }: CardLists): CardLists {
  return { CREDIT: [...CREDIT], DEBIT: [...DEBIT] };
}

/** What somebody edits in the panel. The rest of the workspace sees none of it before it is saved. */
export class SettingsDraft {
  settings = readSettings({});
  cards = readCards(UserState.CARDS);
  #knownSettings = structuredClone(this.settings);
  #knownCards = structuredClone(this.cards);

  /** `onChange` hears of every edit. */
  constructor(private readonly onChange: () => void) {}

  get hasChanges(): boolean {
    return this.changedCards !== null || this.changedSettings !== null;
  }

  /** The parts that were edited; null when none was. */
  get changedSettings(): Partial<SettingsPart> | null {
    const names = Object.keys(this.settings) as (keyof SettingsPart)[];
    const changed = names.filter((name) => !isSame(this.settings[name], this.#knownSettings[name]));
    return changed.length > 0 ? Object.fromEntries(changed.map((name) => [name, structuredClone(this.settings[name])])) : null;
  }

  get changedCards(): CardLists | null {
    return isSame(this.cards, this.#knownCards) ? null : readCards(this.cards);
  }

  get savedSettings(): Readonly<SettingsPart> {
    return this.#knownSettings;
  }

  get savedCards(): Readonly<CardLists> {
    return this.#knownCards;
  }

  /** Forgets all edits. */
  reset(): void {
    this.settings = readSettings(UserState.CONFIG);
    this.cards = readCards(UserState.CARDS);
    this.#knownSettings = structuredClone(this.settings);
    this.#knownCards = readCards(this.cards);
  }

  edit(change: (draft: this) => void): void {
    change(this);
    this.onChange();
  }

  /** Somebody else has changed the settings: what is edited here stays, the rest becomes as it is now. */
  followSettings(): void {
    const present = readSettings(UserState.CONFIG);
    this.settings = mergeSettings(this.#knownSettings, this.settings, present) as SettingsPart;
    // What nobody has edited is the same object in both by now, and the next edit would go unnoticed.
    this.#knownSettings = structuredClone(present);
  }

  followCards(): void {
    const present = readCards(UserState.CARDS);
    this.cards = mergeGroups({ ...this.#knownCards }, { ...this.cards }, { ...present });
    this.#knownCards = present;
  }

  noteSavedSettings(saved: Partial<SettingsPart>): void {
    Object.assign(this.#knownSettings, structuredClone(saved));
  }

  noteSavedCards(saved: CardLists): void {
    this.#knownCards = readCards(saved);
  }
}
