import type { ClaimedKey, EditCommand } from '../../types.ts';
import { EDIT_KEYS, type Claim } from '../../wire.ts';
import type { Page } from './page.ts';

/** The keys that the host has claimed in one page. */
export class Keys {
  private readonly claimed = new Map<string, ClaimedKey['press']>();

  constructor(private readonly page: Page) {
    page.on('message', ({ message }) => message.kind === 'keys' && this.pressed(message.keys));
  }

  claim(keys: ClaimedKey[]): void {
    const claims = keys.map(({ keys: combination, press }): Claim => {
      const ordered = inOrder(combination);
      if (!this.claimed.has(ordered)) this.claimed.set(ordered, press);
      return { keys: ordered, edit: typeof press === 'string' ? press : undefined };
    });
    this.page.postFirst({ kind: 'claims', claims });
  }

  order(edit: EditCommand): void {
    this.page.order('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: EDIT_KEYS[edit], commands: [edit] });
  }

  /** Edit commands are carried out where they were pressed. */
  private pressed(keys: string): void {
    const press = this.claimed.get(keys);
    if (typeof press === 'function') press();
  }
}

function inOrder(keys: string): string {
  const modifiers = keys.split('+');
  const key = modifiers.pop() ?? '';
  return [...modifiers.sort(), key.length === 1 ? key.toUpperCase() : key].join('+');
}
