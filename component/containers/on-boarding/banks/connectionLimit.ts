import { bankConnectionLimit } from '#domain/banks';

interface ConnectionLimit {
  isReached: boolean;
  summary: string;
  badge: string;
}

const plural = (count: number, one: string, many: string) => `${count} ${count === 1 ? one : many}`;

/** How many banks are linked, and how many more may be. */
export function describeLimit(connected: number, pending: number): ConnectionLimit {
  const free = Math.max(bankConnectionLimit - connected - pending, 0);
  const isReached = free === 0;
  let rest = `${plural(free, 'connection slot is', 'connection slots are')} available.`;
  if (isReached) rest = 'The bank connection limit has been reached.';
  if (pending > 0) rest = `${plural(pending, 'pending connection is', 'pending connections are')} reserving a slot.`;
  return {
    isReached,
    summary: `${connected} of ${bankConnectionLimit} banks connected. ${rest}`,
    badge: `${connected} of ${bankConnectionLimit} connected`,
  };
}
