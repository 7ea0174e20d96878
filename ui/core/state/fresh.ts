import type { ResourceName } from '#domain/resources';

/** No request takes longer through the host; without one, nothing else would end it. */
const longestChangeMs = 15_000;

type Resources = readonly ResourceName[];

interface Read {
  resources: Resources;
  isOvertaken: boolean;
}

const changes = new Set<Resources>();
const reads = new Set<Read>();
const waiting: (() => void)[] = [];

/**
 * Sends a change of these resources. Until its answer is here and its sender has put that into the stores, `readFresh`
 * gives out nothing about them. Rejects when no answer comes in time. `send` must not wait for a `readFresh` itself.
 */
export async function sendChange<Reply>(resources: Resources, send: () => Promise<Reply>): Promise<Reply> {
  // A set tells its entries apart by identity, and two changes may name the same list.
  const change = [...resources];
  changes.add(change);
  for (const read of reads) read.isOvertaken ||= overlaps(read.resources, change);
  try {
    return await inTime(send());
  } finally {
    // The sender goes on before the next task does.
    setTimeout(() => {
      changes.delete(change);
      for (const goOn of waiting.splice(0)) goOn();
    });
  }
}

/** Settles once no change at all waits for its answer. */
export async function changesDone(): Promise<void> {
  while (changes.size > 0) await new Promise<void>((goOn) => waiting.push(goOn));
}

/** Whether a change of any of them waits for its answer. */
export function isChanging(resources: Resources): boolean {
  return [...changes].some((change) => overlaps(change, resources));
}

/**
 * Asks for what these resources say. An answer that a change of them overlapped may be older or newer than that change:
 * it is never given out, but asked for again once they are through. Put the answer into the stores at once.
 */
export async function readFresh<Answer>(resources: Resources, ask: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    while (isChanging(resources)) await new Promise<void>((goOn) => waiting.push(goOn));
    const read: Read = { resources, isOvertaken: false };
    reads.add(read);
    try {
      const answer = await ask();
      if (!read.isOvertaken) return answer;
    } finally {
      reads.delete(read);
    }
  }
}

/** For whoever puts other data into the stores: what was asked before is asked again, and answered from there. */
export function overtakeReads(): void {
  for (const read of reads) read.isOvertaken = true;
}

function overlaps(some: Resources, others: Resources): boolean {
  return some.some((name) => others.includes(name));
}

async function inTime<Reply>(reply: Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The server did not answer in time.')), longestChangeMs);
  });
  try {
    return await Promise.race([reply, silence]);
  } finally {
    clearTimeout(timer);
  }
}
