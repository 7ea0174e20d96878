/** What crosses between a page and the desktop, as JSON texts. */
export type FromPage =
  | { kind: 'invoke'; id: number; channel: string; values: unknown[]; pointer?: [number, number] }
  | { kind: 'send'; channel: string; values: unknown[]; pointer?: [number, number] }
  | { kind: 'focus'; focused: boolean }
  | { kind: 'displays' }
  | { kind: 'theme'; dark: boolean };

export type ToPage =
  | { kind: 'reply'; id: number; value?: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'notice'; channel: string; values: unknown[] };

/** Begins a message to the page that is gzipped, in base64: one large text takes the browser seconds. */
export const PACKED = 'gzip,';

/** The one thing a bridge script is given, as `bridgeTransport`. */
export interface BridgeTransport {
  invoke(channel: string, ...values: unknown[]): Promise<unknown>;
  send(channel: string, ...values: unknown[]): void;
  on(channel: string, listener: (...values: unknown[]) => void): () => void;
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
  const { kind, id, channel, values } = message as Record<string, unknown>;
  const isCall = typeof channel === 'string' && Array.isArray(values);
  if (kind === 'invoke') return isCall && Number.isSafeInteger(id) ? (message as FromPage) : null;
  if (kind === 'send') return isCall ? (message as FromPage) : null;
  return kind === 'focus' || kind === 'displays' || kind === 'theme' ? (message as FromPage) : null;
}
