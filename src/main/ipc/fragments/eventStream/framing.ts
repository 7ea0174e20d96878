import { MAX_STREAM_EVENT_BYTES } from '#bridge/checks/eventStream';

const MAX_STREAM_BUFFER_BYTES = 64 * 1024;
const LUMETO_STREAM_EVENTS = ['ping', 'resources-changed', 'resources-snapshot'];
const BLOCK_END = /\r?\n\r?\n/;

export interface StreamBlock {
  event: string;
  data: string;
  id: string;
  /** Milliseconds, as the server wrote them; null when it wrote none. */
  retry: number | null;
}

/** Puts the chunks of one connection together into events. */
export class EventStreamReader {
  private buffer = '';
  private readonly decoder = new TextDecoder();

  handleChunk(chunk: Uint8Array): StreamBlock[] {
    this.buffer += this.decoder.decode(chunk, { stream: true });
    if (Buffer.byteLength(this.buffer) > MAX_STREAM_BUFFER_BYTES) throw new Error('Lumeto stream buffer exceeded');
    const blocks = this.buffer.split(BLOCK_END);
    this.buffer = blocks.pop() ?? '';
    return blocks.map(parseEvent).filter((event) => event !== null);
  }
}

/** Null for a block of an unknown kind or of too much data; its `retry` is lost with it. */
export function parseEvent(block: string): StreamBlock | null {
  const data: string[] = [];
  const parsed: StreamBlock = { event: 'message', data: '', id: '', retry: null };
  for (const line of block.replace(/\r\n?/g, '\n').split('\n')) {
    const [field, value] = readLine(line);
    if (field === 'data') data.push(value);
    else if (field === 'event') parsed.event = value;
    else if (field === 'id' && !value.includes('\0')) parsed.id = value;
    else if (field === 'retry' && /^\d{1,8}$/.test(value)) parsed.retry = Number(value);
  }
  parsed.data = data.join('\n');
  return LUMETO_STREAM_EVENTS.includes(parsed.event) && Buffer.byteLength(parsed.data) <= MAX_STREAM_EVENT_BYTES ? parsed : null;
}

/** A comment begins with a colon, and so has no field name. */
function readLine(line: string): [field: string, value: string] {
  const colon = line.indexOf(':');
  return colon < 0 ? [line, ''] : [line.slice(0, colon), line.slice(colon + 1).replace(/^ /, '')];
}
