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
    if (isOrder(event)) return event.stopImmediatePropagation();
    const keys = this.find(event);
    if (keys === undefined) return;
    event.stopImmediatePropagation();
    const edit = this.claims.get(keys);
    if (isBrowsersOwn(event, edit)) return;
    event.preventDefault();
    // Here and now, as the next key may be on its way already.
    if (edit) document.execCommand(edit);
    else if (!event.repeat) this.post({ kind: 'keys', keys });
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

/** The browser carries the command out as part of this very press. */
function isBrowsersOwn({ shiftKey }: KeyboardEvent, edit: EditCommand | undefined): boolean {
  return edit === 'paste' || (edit !== undefined && shiftKey === (edit === 'redo'));
}
