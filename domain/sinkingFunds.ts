/** GET `/api/sinking-funds`: maps by fund name. */
export interface SinkingFundsReply {
  sinkingFunds: {
    /** In the order shown: a record lists names that are whole numbers first. */
    NAMES?: string[];
    GOALS: Record<string, number>;
    DEPOSITS: Record<string, number>;
    COLOUR: Record<string, string>;
    STATS: Record<string, unknown>;
    TOTAL_DEPOSITS?: number;
  };
}

const LONGEST_NAME = 100;
/** In lists of funds these stand for none of them. */
const takenNames = ['none', '__none'];

export function isSafeFundName(name: string): boolean {
  if (name === '' || name !== name.trim() || name.length > LONGEST_NAME || takenNames.includes(name)) return false;
  // Control characters would make a name that can't be told from another.
  // oxlint-disable-next-line no-control-regex
  return !/[\u0000-\u001f\u007f]/.test(name);
}

/** Names with the same key read the same. */
export function fundKey(name: string): string {
  return name.replace(/\s+/g, ' ').toLowerCase();
}
