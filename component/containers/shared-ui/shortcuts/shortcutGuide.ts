/*
 * Builds the list of shortcuts that the user can read, grouped by purpose. The rows come from
 * ShortcutTable and from a fixed list beside it, and both pass through isInPlace, so what is
 * absent or switched off isn't told of. The result is a snapshot: after a change of the page or of
 * UserState.INTERFACE it has to be built again.
 */
import { UserState } from '#core/state/userState';
import { ShortcutTable, type ShortcutEntry } from './shortcutTable';

/**
 * The order here is the order of the guide. The ids also form the type of a row's group, so a row
 * can't name a group that isn't listed.
 */
const groups = [
  { id: 'transactions', title: 'Transactions', description: 'Record, import and edit your money movements.' },
  { id: 'navigation', title: 'Navigation & review', description: 'Find transactions, review activity and open Settings.' },
  { id: 'planning', title: 'Planning & charts', description: 'Switch between the planning tools enabled in your interface.' },
  { id: 'dates', title: 'Months & years', description: 'Keep the modifier held while typing a number, then release it.' },
  { id: 'documentation', title: 'Contextual help', description: 'Read guidance for the feature under your pointer.' },
  {
    id: 'editing',
    title: 'Text editing & application',
    description: 'Work with text in the focused field or refresh Lumeto.',
  },
] as const;

export interface ShortcutGuideRow {
  group: (typeof groups)[number]['id'];
  title: string;
  description: string;
  /** "mod" is the platform's modifier, "then" parts the steps of a sequence. */
  keys: readonly string[];
}

export interface ShortcutGuideGroup {
  id: string;
  title: string;
  description: string;
  /**
   * May be empty: a group stays even when none of its rows is in place.
   */
  shortcuts: ShortcutGuideRow[];
}

const docs = { group: 'documentation', needs: 'docs-container:defined' } as const;

/** Keys that the documentation, the focused field and the host listen to themselves. */
const extras: readonly (ShortcutGuideRow & Partial<Place>)[] = [
  {
    ...docs,
    title: 'Preview a guide',
    description: 'Hold the modifier and press D, then point at a supported feature. Keep the modifier held to see its preview.',
    keys: ['mod', 'D'],
  },
  {
    ...docs,
    title: 'Open the guide',
    description: 'After pressing D, keep the modifier held and click the feature to open its full guide.',
    keys: ['mod', 'D', 'then', 'Click'],
  },
  {
    ...docs,
    title: 'Close documentation',
    description: 'Close the documentation panel and dismiss its preview.',
    keys: ['Escape'],
  },
  { group: 'editing', title: 'Select all', description: 'Select all text in the focused field.', keys: ['mod', 'A'] },
  { group: 'editing', title: 'Copy', description: 'Copy the selection to the clipboard.', keys: ['mod', 'C'] },
  { group: 'editing', title: 'Cut', description: 'Cut the selected text to the clipboard.', keys: ['mod', 'X'] },
  { group: 'editing', title: 'Paste', description: 'Paste from the clipboard into the focused field.', keys: ['mod', 'V'] },
  { group: 'editing', title: 'Undo text edit', description: 'Undo the last text edit in the focused field.', keys: ['mod', 'Z'] },
  {
    group: 'editing',
    title: 'Redo text edit',
    description: 'Redo the last undone text edit in the focused field.',
    keys: ['mod', 'Shift', 'Z'],
  },
  {
    group: 'editing',
    title: 'Reload Lumeto',
    description: 'Reload the application. Save any unfinished work first.',
    keys: ['Alt', 'Shift', 'R'],
  },
];

function toRow({ guide, key, shift }: ShortcutEntry): ShortcutGuideRow {
  // Keys given by the guide win. Otherwise they are made from the first key alone: "f" with shift
  // gives mod, Shift, F. An entry with an empty key list, such as the one for years, must
  // therefore bring its own keys, or key[0] would be undefined and the call would throw.
  return { ...guide, keys: guide.keys ?? ['mod', ...(shift ? ['Shift'] : []), key[0]!.toUpperCase()] };
}

type Place = Pick<ShortcutEntry, 'needs' | 'interfaceSwitch'>;

/** Whether what the keys lead to is part of the workspace, and the user hasn't switched it off. */
export function isInPlace({ needs, interfaceSwitch }: Partial<Place>): boolean {
  // Something with neither field is in place, as the editing rows are.
  return (!interfaceSwitch || Boolean(UserState.INTERFACE[interfaceSwitch])) && (!needs || document.querySelector(needs) !== null);
}

/** The shortcuts that work here, by what they are for. */
export function buildShortcutGuide(): ShortcutGuideGroup[] {
  // An entry's condition and layer aren't asked, so the guide also tells of a shortcut that a
  // focused field or a dialog holds back just now. Within a group, rows of the table come before
  // the extras.
  const rows = [...ShortcutTable.filter(isInPlace).map(toRow), ...extras.filter(isInPlace)];
  return groups.map((group) => ({ ...group, shortcuts: rows.filter((row) => row.group === group.id) }));
}
