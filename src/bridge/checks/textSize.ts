const encoder = new TextEncoder();

/** Bytes of the text as UTF-8. */
export function byteLength(text: string): number {
  return encoder.encode(text).length;
}
