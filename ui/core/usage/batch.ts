/*
 * Packs queued usage events into one JSON body, limited by event count and by size in UTF-8 bytes.
 * The queue itself is left untouched: the caller learns from the result which events were packed
 * and which discarded.
 */
import { QEM_BATCH_MAX_EVENTS, type QemBatch, type QemEvent } from '#domain/usage';

const QEM_BATCH_MAX_BYTES = 28 * 1024;

interface Package {
  body: string;
  events: QemEvent[];
  /** Too large to be sent ever. */
  discarded: QemEvent[];
}

const encoder = new TextEncoder();
const sizeOf = (value: object) => encoder.encode(JSON.stringify(value)).length;

/** Fills one batch, the named events first. */
export function packBatch(
  queue: readonly QemEvent[],
  { app_version, environment, platform, session_id, user_id_hash }: Omit<QemBatch, 'events'>,
  priorityEventNames: readonly string[] = [],
): Package {
  const batch: QemBatch = { app_version, environment, events: [], platform, session_id, user_id_hash };
  const discarded: QemEvent[] = [];
  const isUrgent = (event: QemEvent) => priorityEventNames.includes(event.event_name);

  let size = sizeOf(batch);
  for (const event of [...queue.filter(isUrgent), ...queue.filter((one) => !isUrgent(one))]) {
    if (batch.events.length === QEM_BATCH_MAX_EVENTS) break;
    // The empty batch is already counted, so each event adds its own bytes, plus one for the comma
    // from the second on.
    const grown = size + sizeOf(event) + (batch.events.length ? ','.length : 0);
    if (grown <= QEM_BATCH_MAX_BYTES) {
      batch.events.push(event);
      size = grown;
    } else if (batch.events.length) break;
    else discarded.push(event);
  }
  return { body: JSON.stringify(batch), events: batch.events, discarded };
}
