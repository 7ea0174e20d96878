import { changesDone } from '#core/state/fresh';

/** A little more than the longest request takes. */
const longestWaitMs = 18_000;

export class UnsavedChange extends Error {
  constructor() {
    super('Your last change is still being saved. Start the tour again in a moment.');
  }
}

/** Settles once no change of the user's waits for its answer. Rejects when that takes too long. */
export async function changesSaved(): Promise<void> {
  let timer = 0;
  const tooLate = new Promise<never>((_, reject) => (timer = window.setTimeout(() => reject(new UnsavedChange()), longestWaitMs)));
  try {
    await Promise.race([changesDone(), tooLate]);
  } finally {
    window.clearTimeout(timer);
  }
}
