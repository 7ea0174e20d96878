import { Platform } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { shortcutKeys } from '#core/state/selections';
import { isInSight } from './inSight';
import { isInPlace } from './shortcutGuide';
import { ShortcutTable, type ShortcutEntry } from './shortcutTable';

declare module '#core/eventBus' {
  interface Topics {
    /** Asks that keys mean nothing for a moment, in milliseconds. */
    'Shortcuts:Suppress': { duration?: number } | undefined;
  }
}

const usualSilence = 450;
const modifier = Platform.OS === 'macOS' ? 'metaKey' : 'ctrlKey';
const modifierKeys = ['Meta', 'Control', 'Shift'];

/** The digit of a key in the top row also with Shift; where a keyboard writes Greek or Cyrillic, the key's place counts. */
function nameOf({ code, key }: KeyboardEvent): string {
  if (/^Digit\d$/.test(code)) return code.slice(-1);
  return (key.length === 1 && key > '~' && code.startsWith('Key') ? code.slice('Key'.length) : key).toLowerCase();
}

/**
 * Follows the keys that are typed while the platform's modifier is held. What they mean is done at once, unless more
 * could follow: then the next key decides, or letting go of the modifier.
 */
export class Shortcuts {
  #keys = '';
  #isShift = false;
  #silentUntil = 0;

  onInit(): void {
    EventBus.subscribe('Shortcuts:Suppress', (request) => this.suppress(request?.duration));
    UiElement.onEvent(window, 'blur', 'shortcuts', () => this.#reset());
    UiElement.onEvent(document, 'visibilitychange', 'shortcuts', () => this.#reset());
    UiElement.onEvent(document, 'keydown', 'shortcuts', (event) => this.#press(event));
    UiElement.onEvent(document, 'keyup', 'shortcuts', (event) => this.#release(event));
  }

  /** A shorter silence doesn't end a longer one. */
  suppress(duration: unknown): void {
    const silence = Number.isFinite(duration) ? Number(duration) : usualSilence;
    this.#silentUntil = Math.max(this.#silentUntil, Date.now() + silence);
    this.#reset();
  }

  #press(event: KeyboardEvent): void {
    // Control and Alt together write a letter's third sign.
    if (Date.now() < this.#silentUntil || event.repeat || !event[modifier] || event.getModifierState('AltGraph')) return;
    this.#isShift ||= event.shiftKey;
    if (modifierKeys.includes(event.key)) return;
    this.#keys += nameOf(event);
    if (!this.#hasLonger()) this.#run(event);
  }

  #release(event: KeyboardEvent): void {
    if (event[modifier]) return;
    if (Date.now() >= this.#silentUntil) this.#run(event);
    this.#reset();
  }

  #run(event: KeyboardEvent): void {
    const keys = this.#keys;
    const entry = keys ? this.#entries().find((each) => shortcutKeys(each).includes(keys)) : undefined;
    if (!entry) return;
    event.preventDefault();
    // Another one may follow while the modifier is still held.
    this.#reset();
    entry.action(keys);
  }

  #hasLonger(): boolean {
    return this.#entries().some((entry) => shortcutKeys(entry).some((keys) => keys !== this.#keys && keys.startsWith(this.#keys)));
  }

  #entries(): ShortcutEntry[] {
    return ShortcutTable.filter(
      (entry) =>
        Boolean(entry.shift) === this.#isShift && isInPlace(entry) && isInSight(entry.layer) && (!entry.condition || entry.condition()),
    );
  }

  #reset(): void {
    this.#keys = '';
    this.#isShift = false;
  }
}
