import type { EditCommand } from '../types.ts';
import { EDIT_KEYS, type Claim, type FromPage } from '../wire.ts';

const orderKeys = new Set(Object.values(EDIT_KEYS));

/** Takes the desktop's keys before any listener of the page hears of them. */
export class ClaimedKeys {
  private readonly claims = new Map<string, EditCommand | undefined>();

  constructor(private readonly post: (message: FromPage) => void) {
    addEventListener('keydown', (event) => this.pressed(event), { capture: true });
  }

  claim(claims: Claim[]): void {
    for (const { keys, edit } of claims) if (!this.claims.has(keys)) this.claims.set(keys, edit);
  }

  private pressed(event: KeyboardEvent): void {
    const keys = isOrder(event) ? null : this.find(event);
    if (keys === undefined) return;
    event.stopImmediatePropagation();
    // The browser carries the command out as part of this very press.
    if (keys === null || isBrowsersOwn(event, this.claims.get(keys))) return;
    event.preventDefault();
    if (!event.repeat || this.claims.get(keys)) this.post({ kind: 'keys', keys });
  }

  private find({ key, code, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): string | undefined {
    // Typing is none of the desktop's business.
    if (!altKey && !ctrlKey && !metaKey) return undefined;
    const held = `${altKey ? 'Alt+' : ''}${metaKey ? 'Command+' : ''}${ctrlKey ? 'Control+' : ''}${shiftKey ? 'Shift+' : ''}`;
    const names = [key.toUpperCase(), code];
    // With Alt a letter's key may write another sign.
    if (altKey) names.push(code.replace(/^Key/, ''));
    return names.map((name) => held + name).find((keys) => this.claims.has(keys));
  }
}

/** The desktop's own order to edit. */
function isOrder({ code, key }: KeyboardEvent): boolean {
  return code === '' && orderKeys.has(key);
}

function isBrowsersOwn({ shiftKey }: KeyboardEvent, edit: EditCommand | undefined): boolean {
  return edit !== undefined && shiftKey === (edit === 'redo');
}
