/*
 * Holds the page's appearance: a preference and the light or dark theme that follows from it.
 * Start-up, a choice, a message from the host and a change of the system's scheme all end in
 * applyAppearance, which switches the styles, rereads the colours and tells the event bus. Where
 * window.appearance exists, it decides; otherwise the stored preference and the system's colour
 * scheme do. Syncing with the server waits for the start and then takes over the server's choice
 * or fills it in.
 */
import type { AppearancePreference, AppearanceState } from '#bridge/records';
import type { UserConfig } from '#domain/config';
import { EventBus } from '../eventBus';
import { getStored, setStored } from '../state/storage';

/**
 * Typed as unknown so that includes takes values of any type, while satisfies still checks the
 * entries.
 */
const preferences: readonly unknown[] = ['light', 'dark', 'system'] satisfies AppearancePreference[];
const storageKey = 'lumeto:appearance';

const themeNames = [
  'background',
  'surface',
  'raised',
  'text',
  'primary',
  'muted',
  'row',
  'blue',
  'selected',
  'positive',
  'negative',
  'green',
  'pink',
  'orange',
  'purple',
] as const;

export type ThemeName = (typeof themeNames)[number];

declare module '../eventBus' {
  interface Topics {
    /** `changed`: whether the theme differs from the one before. */
    'Appearance:Changed': AppearanceState & { changed: boolean };
  }
}

const systemIsDark = window.matchMedia('(prefers-color-scheme: dark)');
/**
 * Channel texts such as "37, 43, 51" by theme name, so that drawing can add its own alpha without
 * reading styles again.
 */
const channels = new Map<string, string>();
/**
 * Also what gets applied when the host gives no usable answer at the start.
 */
let current: AppearanceState = { preference: 'dark', theme: 'dark' };
let starting: Promise<void> | undefined;

const isPreference = (value: unknown): value is AppearancePreference => preferences.includes(value);

function themeOf(preference: AppearancePreference): AppearanceState['theme'] {
  if (preference !== 'system') return preference;
  return systemIsDark.matches ? 'dark' : 'light';
}

function isState(state: AppearanceState | null): state is AppearanceState {
  return isPreference(state?.preference) && (state.theme === 'light' || state.theme === 'dark');
}

export function currentAppearance(): AppearanceState {
  return { ...current };
}

export function applyAppearance(state: AppearanceState): void {
  if (!isState(state)) throw new Error('Invalid appearance preference');
  const { preference, theme } = state;
  const changed = current.theme !== theme;
  current = { preference, theme };
  // Has to come before the variables are read, or channels would keep the colours of the previous
  // theme.
  document.documentElement.dataset.theme = theme;
  const style = getComputedStyle(document.documentElement);
  for (const name of themeNames) channels.set(name, style.getPropertyValue(`--theme-${name}-rgb`).trim());
  // Comes last, so that listeners which redraw already get the new colours from themeColour.
  EventBus.emit('Appearance:Changed', { preference, theme, changed });
}

/** A theme colour for drawing; styles use the variables instead. */
export function themeColour(name: ThemeName, alpha = 1): string {
  return `rgba(${channels.get(name) || '255, 255, 255'}, ${alpha})`;
}

function storedPreference(): AppearancePreference {
  try {
    const stored = getStored(storageKey);
    return isPreference(stored) ? stored : 'dark';
  } catch {
    return 'dark';
  }
}

async function start(): Promise<void> {
  if (window.appearance) {
    // Listening starts before the question is asked: a change that arrives during the wait is kept
    // in current, even if get then fails.
    window.appearance.onChanged(applyAppearance);
    const state = await window.appearance.get().catch(() => null);
    // The page stays invisible until something is applied.
    applyAppearance(isState(state) ? state : current);
    return;
  }
  const preference = storedPreference();
  applyAppearance({ preference, theme: themeOf(preference) });
  systemIsDark.addEventListener('change', () => {
    // Looks at the preference on every change, so choosing light or dark silences the listener and
    // choosing system wakes it again.
    if (current.preference === 'system') applyAppearance({ preference: 'system', theme: themeOf('system') });
  });
}

/** Starts the theme once per page; every call gives the same promise. */
export function initAppearance(): Promise<void> {
  starting ??= start();
  return starting;
}

export async function chooseAppearance(preference: AppearancePreference): Promise<void> {
  if (!isPreference(preference)) throw new Error('Appearance must be light, dark or system');
  if (window.appearance) {
    // The host resolves the theme; if its answer is not a valid state, applyAppearance throws and
    // the choice is rejected.
    applyAppearance(await window.appearance.set(preference));
    return;
  }
  try {
    setStored(storageKey, preference);
  } catch {
    // The choice then lasts until the page reloads.
  }
  applyAppearance({ preference, theme: themeOf(preference) });
}

/** The choice kept on the server wins, so that it follows the user to another computer. */
export async function syncAppearanceWithServer(
  config: UserConfig,
  save: (preference: AppearancePreference) => Promise<{ success?: boolean }>,
): Promise<void> {
  // Until the start is over, current is the initial dark, which would be compared or saved in
  // place of the user's own choice.
  await initAppearance();
  if (isPreference(config.deskAppearance)) {
    if (config.deskAppearance !== current.preference) await chooseAppearance(config.deskAppearance);
    return;
  }
  const { preference } = current;
  const reply = await save(preference);
  // Set only after a confirmed save, so after a refusal the field stays missing and a later sync
  // with this config tries again.
  if (reply.success === true) config.deskAppearance = preference;
}
