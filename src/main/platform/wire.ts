import type { EditCommand, Point } from './types.ts';

export type Edge = 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w' | 'nw';

/** Where on the screen the pointer was at a time, and where its button went down. */
export interface HeldPointer extends Point {
  at: number;
  pressed: Point;
}

/** Keys that the page must not get. */
export interface Claim {
  /** "Alt+Command+Control+Shift+Z": the modifiers stand in this order. */
  keys: string;
  edit?: EditCommand;
}

/** The desktop orders an edit command as a press of the key that some keyboards have for it. */
export const EDIT_KEYS: Record<EditCommand, string> = {
  copy: 'Copy',
  cut: 'Cut',
  paste: 'Paste',
  redo: 'Redo',
  selectAll: 'Select',
  undo: 'Undo',
};

/** What crosses between a page and the desktop, as JSON texts. */
export type FromPage =
  | { kind: 'context-menu'; x: number; y: number; isEditable: boolean; word: string }
  | { kind: 'keys'; keys: string }
  | { kind: 'invoke'; id: number; channel: string; values: unknown[]; pointer?: HeldPointer }
  | { kind: 'send'; channel: string; values: unknown[]; pointer?: HeldPointer }
  | { kind: 'focus'; focused: boolean }
  | { kind: 'displays' }
  | { kind: 'theme'; dark: boolean }
  /** The window's edge follows the pointer, until it is let go. */
  | { kind: 'stretch'; edge: Edge; pointer?: HeldPointer; isLast: boolean };

export type ToPage =
  | { kind: 'claims'; claims: Claim[] }
  /** The one that the last menu was asked for. */
  | { kind: 'replace-word'; text: string }
  | { kind: 'reply'; id: number; value?: unknown }
  /** The reply itself is to be fetched, gzipped, from a path of the page's own address. */
  | { kind: 'large-reply'; id: number; path: string }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'notice'; channel: string; values: unknown[] }
  /** Whether the page's own rim may change the window's size. */
  | { kind: 'edges'; isResizable: boolean };

/** Begins a message to the page that is gzipped, in base64: one large text takes the browser seconds. */
export const PACKED = 'gzip,';

type Reply = Extract<ToPage, { kind: 'reply' }>;

/** What is large in a reply is the server's answer, a text already: it follows the rest as it stands. */
export function writeLargeReply({ value, ...reply }: Reply): string {
  const { body, ...others } = (value ?? {}) as { body?: unknown };
  return typeof body === 'string' ? `${JSON.stringify({ ...reply, value: others })}\n${body}` : JSON.stringify({ ...reply, value });
}

export function readLargeReply([head, ...lines]: readonly string[]): Reply {
  const { value, ...reply } = JSON.parse(head) as Reply;
  if (lines.length === 0) return { ...reply, value };
  // Put together bit by bit, it takes up no room before somebody looks into it.
  const body = lines.reduce((text, line) => `${text}\n${line}`);
  return { ...reply, value: { ...(value as object), body, ...(lines.length > 1 && { lines }) } };
}

/** A page can send any text, so only the shape counts; what the values mean is the host's business. */
export function readMessage(text: string): FromPage | null {
  let message: unknown;
  try {
    message = JSON.parse(text);
  } catch {
    return null;
  }
  if (typeof message !== 'object' || message === null) return null;
  const { kind, id, channel, values, edge, pointer, keys, word } = message as Record<string, unknown>;
  const isPlaced =
    pointer === undefined || (hasNumbers(pointer, 'x', 'y', 'at') && hasNumbers((pointer as Partial<HeldPointer>).pressed, 'x', 'y'));
  const isCall = typeof channel === 'string' && Array.isArray(values) && isPlaced;
  const isWellFormed = {
    invoke: isCall && Number.isSafeInteger(id),
    send: isCall,
    stretch: isPlaced && /^([ns][ew]?|[ew])$/.test(String(edge)),
    'context-menu': hasNumbers(message, 'x', 'y') && typeof word === 'string',
    keys: typeof keys === 'string',
    focus: true,
    displays: true,
    theme: true,
  }[String(kind)];
  return isWellFormed ? (message as FromPage) : null;
}

function hasNumbers(value: unknown, ...names: string[]): boolean {
  return names.every((name) => Number.isFinite((value as Record<string, unknown> | null)?.[name]));
}
